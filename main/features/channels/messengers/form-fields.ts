import type { JsonObject } from "../../../../common/plain-object.ts"

/** Returns an account's text fields, as a form shows them. */
export const textsIn = (account: JsonObject): JsonObject =>
  Object.fromEntries(
    Object.entries(account).filter(([key, value]) => key !== "enabled" && typeof value === "string"),
  )

/**
 * Returns the user ids in a value. The form has them in one text, the configuration in a list, and people also write a
 * single one or numbers.
 */
export function idsIn(value: unknown): string[] {
  const parts =
    typeof value === "string" ? value.split(/[,，]/) : Array.isArray(value) ? value : [value ?? ""]
  return [...new Set(parts.map(id => String(id).trim()))].filter(Boolean)
}

const everybody = "*"

/**
 * Converts between form and account for bots that answer everybody: the users in the form may also make the agent use
 * its tools.
 */
export const allowFromConverter = {
  toAccount({ allowedUsers, ...fields }: JsonObject, stored: JsonObject): JsonObject {
    const before = idsIn(stored.allowFrom)
    const named = allowedUsers === undefined ? before : idsIn(allowedUsers)
    // The form doesn't show the "*", so the user can't have removed it there.
    const allowFrom = before.includes(everybody) ? new Set([...named, everybody]) : named
    // An empty list is stored as well: a user who was removed in the form must not stay.
    return { allowFrom: [...allowFrom], ...fields }
  },
  toForm(account: JsonObject): JsonObject {
    const allowedUsers = idsIn(account.allowFrom).filter(id => id !== everybody)
    return { ...textsIn(account), ...(allowedUsers.length && { allowedUsers: allowedUsers.join(", ") }) }
  },
}

/** Converts the form for bots that answer only the users in their settings, which is everybody by default. */
export function toOpenAccount(form: JsonObject, stored: JsonObject): JsonObject {
  const fields = allowFromConverter.toAccount(form, stored)
  const policy = fields.dmPolicy ?? stored.dmPolicy ?? "open"
  // The gateway no longer supports pairing.
  const dmPolicy = policy === "pairing" ? "open" : policy
  const allowFrom = idsIn(fields.allowFrom)
  if (dmPolicy === "open" && !allowFrom.includes(everybody)) allowFrom.push(everybody)
  return { ...fields, dmPolicy, allowFrom }
}
