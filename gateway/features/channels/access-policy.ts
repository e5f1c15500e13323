import { idsIn } from "./account-settings.ts"
import type { Channel, Incoming } from "./channel.ts"

/** The valid values of `dmPolicy`, which says who may write to the bot. */
export const policies = ["open", "allowlist"]

/**
 * Returns whether a message is from a user or a guest, or undefined to ignore it. A user's messages can make the agent
 * use its tools on this machine, so only the owner and the people whose ids they have listed are users. Everybody else
 * with access is a guest, whose runs have no tools.
 */
export function senderRole(
  { defaultAccess }: Channel,
  { allowFrom, dmPolicy }: Readonly<Record<string, unknown>>,
  { sender, group }: Incoming,
): "user" | "guest" | undefined {
  if (group && !group.isForBot) return undefined
  if (dmPolicy !== undefined && !policies.includes(String(dmPolicy))) return undefined
  const listed = idsIn(allowFrom)
  if (sender.isOwner || listed.includes(sender.id)) return "user"
  const isOpen = dmPolicy ? dmPolicy === "open" : defaultAccess === "everybody"
  return isOpen || listed.includes("*") ? "guest" : undefined
}
