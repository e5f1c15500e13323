import { useState } from "react"
import { useAcpSessionStore } from "../session/store.ts"

/**
 * The last tool call of the last reply that has ended. Another one means that there may be new files: programs that the
 * agent has run write some as well.
 */
export function useLastWriting(): string | undefined {
  const call = useAcpSessionStore(({ timeline }) => timeline.itemOrder.findLast(id => id.startsWith("tool:")))
  const running = useAcpSessionStore(({ turnTimingsByUserMessageId: timings }) =>
    Object.keys(timings).find(id => timings[id]!.status === "running"),
  )
  const [last, setLast] = useState({ call, running })
  if (running !== last.running) setLast({ call, running })
  return last.call
}
