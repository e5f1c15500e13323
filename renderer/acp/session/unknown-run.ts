import type { AcpMessageSegment } from "../timeline/types.ts"
import { keepPrompt, outbox, promptAt } from "./prompt-outbox.ts"
import { getSession } from "./session-store.ts"
import type { OutboxPrompt } from "./types.ts"

/** Marks the last prompt as sent: its reply is still running, but was requested before the page was reloaded. */
export function adoptUnknownRun(sessionKey: string): void {
  const { generation } = getSession()
  if (promptAt(sessionKey, "sent")?.generation === generation) return
  const segment = userMessages().at(-1)
  const messageId = segment?.messageId ?? `unknown:${sessionKey}`
  keepPrompt({
    ...(outbox.get(messageId) ?? promptFromMessage(sessionKey, segment, messageId)),
    stage: "sent",
    generation,
    startedAtMs: Date.now(),
    awaitsResponse: true,
  })
}

/** Returns the user's messages in the shown session. */
export function userMessages(): AcpMessageSegment[] {
  const { itemOrder, itemsById } = getSession().timeline
  return itemOrder.flatMap(id => {
    const item = itemsById.get(id)
    return item?.kind === "message-segment" && item.role === "user" ? [item] : []
  })
}

/** Recreates a prompt from its message in the transcript. */
export function promptFromMessage(
  sessionKey: string,
  segment: AcpMessageSegment | undefined,
  messageId: string,
): OutboxPrompt {
  const texts = segment?.parts.flatMap(part => (part.kind === "markdown" ? [part.text] : []))
  const message = texts?.join("\n") ?? ""
  return {
    sessionKey,
    cwd: getSession().cwd ?? "",
    message,
    messageId,
    stage: "unclear",
    isFromTranscript: true,
  }
}
