import type { ChannelCheck } from "../../../../common/host/channels.ts"

export type CheckResult = Pick<ChannelCheck, "valid" | "errors" | "warnings">

/** Adds what the messenger returned about the bot to the warnings, and a message to a failure without a reason. */
export function resultOf({ valid, errors, warnings, details = {} }: ChannelCheck): CheckResult {
  if (!valid) return { valid, errors: errors.length ? errors : ["Validation failed"], warnings }
  const facts = [
    ["Bot: @", details.botUsername],
    ["Server: ", details.guildName],
    ["Channel: #", details.channelName],
  ].flatMap(([name, value]) => (value ? `${name}${value}` : []))
  return { valid, errors, warnings: [...warnings, ...facts] }
}
