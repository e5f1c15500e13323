import type { AcpMessageSegment } from "../timeline/types.ts"
import { keepPrompt, keptPrompts, promptAt } from "./kept-prompts.ts"
import { getSession } from "./state.ts"
import type { KeptPrompt } from "./types.ts"

/** The reply that runs in the shown session was asked for by an earlier page: from now on this one follows it. */
export function adoptUnknownRun(sessionKey: string): void {
  const { generation } = getSession()
  if (promptAt(sessionKey, "sent")?.generation === generation) return
  const question = questions().at(-1)
  const messageId = question?.messageId ?? `unknown:${sessionKey}`
  keepPrompt({
    ...(keptPrompts.get(messageId) ?? promptOf(sessionKey, question, messageId)),
    stage: "sent",
    generation,
    startedAtMs: Date.now(),
    isOpen: true,
  })
}

/** What the user wrote in the shown session. */
export function questions(): AcpMessageSegment[] {
  const { itemOrder, itemsById } = getSession().timeline
  return itemOrder.flatMap(id => {
    const item = itemsById.get(id)
    return item?.kind === "message-segment" && item.role === "user" ? [item] : []
  })
}

/** A prompt as the transcript has it. */
export function promptOf(
  sessionKey: string,
  question: AcpMessageSegment | undefined,
  messageId: string,
): KeptPrompt {
  const texts = question?.parts.flatMap(part => (part.kind === "markdown" ? [part.text] : []))
  const message = texts?.join("\n") ?? ""
  return {
    ...{ sessionKey, cwd: getSession().cwd ?? "", message, messageId },
    ...{ stage: "unclear", isFromTranscript: true },
  }
}
