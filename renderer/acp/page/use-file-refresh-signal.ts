import { useState } from "react"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"

/**
 * Returns the id of the latest tool call, as of the last start or end of a turn. A new id means that there may be new
 * files, since commands that the agent runs write some as well.
 */
export function useFileRefreshSignal(): string | undefined {
  const call = useAcpSessionStore(({ timeline }) => timeline.itemOrder.findLast(id => id.startsWith("tool:")))
  const running = useAcpSessionStore(({ turnTimingsByUserMessageId: timings }) =>
    Object.keys(timings).find(id => timings[id]!.status === "running"),
  )
  const [last, setLast] = useState({ call, running })
  if (running !== last.running) setLast({ call, running })
  return last.call
}
