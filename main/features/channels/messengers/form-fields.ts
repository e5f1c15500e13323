import type { JsonObject } from "../../../core/plain-object.ts"

/** The texts among an account's fields, as a form shows them. */
export const textsIn = (account: JsonObject): JsonObject =>
  Object.fromEntries(
    Object.entries(account).filter(([key, value]) => key !== "enabled" && typeof value === "string"),
  )

/** Ids of users: the form has them in one text, the settings in a list, and people also write a single one or numbers. */
export function idsIn(value: unknown): string[] {
  const parts =
    typeof value === "string" ? value.split(/[,，]/) : Array.isArray(value) ? value : [value ?? ""]
  return [...new Set(parts.map(id => String(id).trim()))].filter(Boolean)
}

const everybody = "*"

/** For the bots that hear everybody: whom the form names may have the agent use its tools too. */
export const toolUsers = {
  toAccount({ allowedUsers, ...fields }: JsonObject, stored: JsonObject): JsonObject {
    const before = idsIn(stored.allowFrom)
    const named = allowedUsers === undefined ? before : idsIn(allowedUsers)
    // The form doesn't show it, so it can't have been taken out there.
    const allowFrom = before.includes(everybody) ? new Set([...named, everybody]) : named
    // Also when it is empty: whoever was taken out of the form must not stay.
    return { allowFrom: [...allowFrom], ...fields }
  },
  toForm(account: JsonObject): JsonObject {
    const allowedUsers = idsIn(account.allowFrom).filter(id => id !== everybody)
    return { ...textsIn(account), ...(allowedUsers.length && { allowedUsers: allowedUsers.join(", ") }) }
  },
}

/** For those that hear whom their settings name, which is everybody to begin with. */
export function openToAll(form: JsonObject, stored: JsonObject): JsonObject {
  const fields = toolUsers.toAccount(form, stored)
  const policy = fields.dmPolicy ?? stored.dmPolicy ?? "open"
  // The gateway no longer knows pairing.
  const dmPolicy = policy === "pairing" ? "open" : policy
  const allowFrom = idsIn(fields.allowFrom)
  if (dmPolicy === "open" && !allowFrom.includes(everybody)) allowFrom.push(everybody)
  return { ...fields, dmPolicy, allowFrom }
}
