import { isRunActive } from "./run-state.ts"
import type { AcpSessionState, OutboxPrompt, PromptDelivery } from "./types.ts"

type Timings = AcpSessionState["turnTimingsByUserMessageId"]

/** Derives the state that the page shows from the prompts of its chat. */
export function viewOfPrompts(prompts: readonly OutboxPrompt[], timings: Timings) {
  const sent = prompts.find(({ stage }) => stage === "sent")
  const run = sent?.run
  const isGoing = isReplyGoing(sent)
  const ended = Object.entries(timings).filter(([, { status }]) => status === "complete")
  const going = { source: "live", status: "running", startedAtMs: sent?.startedAtMs } as const
  return {
    sending: isGoing,
    recovering: run?.state === "recovering",
    recovery: run && run.state !== "terminal" ? run : null,
    promptDeliveries: Object.fromEntries(prompts.flatMap(deliveryOf)),
    turnTimingsByUserMessageId: {
      ...Object.fromEntries(ended),
      ...(sent && isGoing && { [sent.messageId]: going }),
    },
  } satisfies Partial<AcpSessionState>
}

function deliveryOf({ messageId, stage, error = "" }: OutboxPrompt): [string, PromptDelivery][] {
  if (stage === "waiting") return [[messageId, { status: "queued" }]]
  return stage === "failed" ? [[messageId, { status: "failed", error }]] : []
}

export const isReplyGoing = (prompt: OutboxPrompt | undefined): boolean =>
  prompt?.stage === "sent" && (!prompt.run || isRunActive(prompt.run))
