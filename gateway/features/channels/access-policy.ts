import type { Channel, Incoming } from "./channel.ts"
import { idsIn } from "./settings.ts"

/** What the settings can say of who is heard. */
export const policies = ["open", "allowlist"]

/**
 * Whose words a message brings. A user's can make the agent use its tools on this machine, so only those count whom
 * the owner named by their id. Of anybody else who is heard, a guest, it takes words alone.
 */
export function speakerOf(
  { hears }: Channel,
  { allowFrom, dmPolicy }: Readonly<Record<string, unknown>>,
  { sender, group }: Incoming,
): "user" | "guest" | undefined {
  if (group && !group.isForBot) return undefined
  if (dmPolicy !== undefined && !policies.includes(String(dmPolicy))) return undefined
  const listed = idsIn(allowFrom)
  if (sender.isOwner || listed.includes(sender.id)) return "user"
  const isOpen = dmPolicy ? dmPolicy === "open" : hears === "everybody"
  return isOpen || listed.includes("*") ? "guest" : undefined
}
