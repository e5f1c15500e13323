import type { StreamPart } from "./language-model.ts"
import { ModelError } from "./model.ts"
import { InterruptedReply } from "./provider-errors.ts"

export type FinishReason = Extract<StreamPart, { type: "finish" }>["finishReason"]

/** Finish reasons for a reply that broke off: DeepSeek, OpenRouter, some local servers, Zhipu, Google. */
const interruptedReasons =
  /^(insufficient_system_resource|error|abort|network_error|other|malformed_\w+|\w+_tool_calls?|missing_thought_signature)$/i

/** Google's finish reason for an unsupported language. A retry would end the same way. */
const unsupportedLanguage = /^language$/i

/** Finish reasons at the output limit that relays pass on from other services, and that the SDK doesn't know. */
const atLimit = /^(max_(output_)?tokens|model_context_window_exceeded)$/i
export const reachedLimit = ({ unified, raw = "" }: FinishReason) => unified === "length" || atLimit.test(raw)

/** Throws if the reply ended before it was complete. */
export function checkFinishReason(name: string, end: FinishReason | undefined, hasCalls: boolean) {
  if (!end || end.unified === "interrupted") throw new InterruptedReply()
  const { unified, raw = "" } = end
  // A refusal in the model's own words is a complete reply: the raw reason is "stop", or missing.
  if ((unified === "content-filter" && raw && raw !== "stop") || raw === "sensitive")
    throw new ModelError("other", `${name} held back the rest of its reply (${raw})`)
  if (hasCalls || !/^(other|error)$/.test(unified)) return
  const reason = `${name} could not finish its reply (${raw})`
  if (unsupportedLanguage.test(raw)) throw new ModelError("other", reason)
  if (interruptedReasons.test(raw)) throw new ModelError("unfinished", reason)
}
