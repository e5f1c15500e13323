/** Recognises failures by their wording, which differs between models and providers. */

import i18next from "i18next"
import { errorMessage } from "../core/errors.ts"

const contextOverflow = [
  /^context overflow:/i,
  /context[_ -]length[_ -]exceeded/i,
  /maximum context length/i,
  /context window (?:exceeded|of \d)/i,
  /prompt too large for (?:the|this) model/i,
  /reduce the (?:length|size) of (?:the )?(?:messages|prompt|input)/i,
  /prompt is too long/i,
  /input length and [`'"]?max_tokens[`'"]? exceed context limit/i,
  /input token count\s*\(?\s*\d+.*exceeds?\s+the\s+(?:maximum|model's max)/i,
  /exceeds the maximum number of tokens allowed/i,
  /(?:request|input|prompt).{0,80}exceed(?:s|ed)?.{0,40}(?:model(?:'s|s)? )?(?:context|token) (?:length|window|limit)/i,
  /tokens?.{0,40}exceed(?:s|ed)?.{0,40}context/i,
  /上下文.{0,12}(?:过长|超限|超出|已满|耗尽)/,
  /(?:输入|对话|消息).{0,12}(?:过长|超出.{0,4}(?:上下文|长度|限制|token))/i,
  /token.{0,12}(?:超限|超出|已满)/i,
]

/** Errors about other limits, which can look the same. A new chat would not help. */
const otherLimits = [
  /estimated context size exceeds safe threshold during tool loop/i,
  /context overflow:.{0,80}\bprecheck\b/i,
  /rate limit/i,
  /requests per (?:minute|second|day)/i,
  /\b(?:rpm|tpm|qpm|qps)\b/i,
  /quota/i,
  /insufficient[_ ](?:balance|quota|credits?)/i,
  /余额不足/,
]

const billing = [
  /billing error/i,
  /reason=billing/i,
  /\(billing\)/i,
  /billing cooldown/i,
  /cooldown.*billing/i,
  /out of cred(?:it|its|as)/i,
  /insufficient[_ ](?:balance|quota|cred(?:it|its|as))/i,
  /top up/i,
  /余额不足/,
]

/**
 * Whether a prompt was too long for the model. The gateway passes on the provider's own text for this, so that it is
 * recognised here.
 */
export function isContextOverflowError(text: unknown): boolean {
  if (typeof text !== "string") return false
  return contextOverflow.some(form => form.test(text)) && !otherLimits.some(form => form.test(text))
}

export function isBillingError(error: unknown): boolean {
  const text = error instanceof Error ? error.message : error
  if (typeof text !== "string") return false
  const reason = text.trim().replace(/^Error:\s*/i, "")
  return billing.some(form => form.test(reason))
}

/** Translates errors whose cause is known, and returns the text of any other one. See also `chatErrorText`. */
export function runErrorText(error: unknown): string {
  if (isBillingError(error)) return i18next.t("chat:runError.insufficientBalance")
  const text = errorMessage(error ?? "")
  return isContextOverflowError(text) ? i18next.t("chat:runError.contextLimit") : text
}
