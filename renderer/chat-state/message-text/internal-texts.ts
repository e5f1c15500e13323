/** Recognises messages that the gateway and its agents write for each other. */

import { isImageGenerationFiller, isSilentReplyText } from "./silent-replies.ts"

const heartbeatPoll = "[Brantlix heartbeat poll]"
export const isHeartbeatPollText = (text: unknown): boolean =>
  typeof text === "string" && text.trim().toLowerCase() === heartbeatPoll.toLowerCase()

const isInterSession = (text: string) => /^\[Inter-session message\]/i.test(text)
const saysAll = (text: string, ...phrases: string[]) => {
  const lower = text.toLowerCase()
  return phrases.every(phrase => lower.includes(phrase.toLowerCase()))
}

export const isRuntimeContinuationText = (text: string): boolean =>
  text.split(/\n+/).some(line => /^Continue the Brantlix runtime event\.?$/i.test(line.trim()))

export function isInternalNoticeText(text: string): boolean {
  const notice = text.trim()
  return (
    /^System\s*\(untrusted\)\s*:/i.test(notice) ||
    isInterSession(notice) ||
    isRuntimeContinuationText(notice) ||
    /^Current time\s*:.*\/\s*\d{4}-\d{2}-\d{2}\s+\d{2}:\d{2}\s+UTC$/i.test(notice) ||
    saysAll(
      notice,
      "An async command you ran earlier has completed",
      "Do not relay it to the user unless explicitly requested",
    )
  )
}

/** Whether a step's text isn't meant for the user. */
export function isInternalStepText(text: string): boolean {
  const step = text.trim()
  return (
    !step ||
    isSilentReplyText(step) ||
    isImageGenerationFiller(step) ||
    isRuntimeContinuationText(step) ||
    isInterSession(step) ||
    saysAll(step, "Brantlix runtime event") ||
    saysAll(step, "Handle the result internally", "Do not relay it to the user")
  )
}
