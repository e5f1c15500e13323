import { trimmedText } from "../../../core/text-of.ts"

/**
 * Converts an id from the configuration or from Feishu into the form that the gateway delivers to, such as "user:ou_1".
 * Returns null if it names no recipient.
 */
export function normalizeFeishuTarget(raw: unknown): string | null {
  const id = trimmedText(raw)
  if (!id || id === "*") return null
  if (/^(chat|user):/.test(id)) return id
  if (id.startsWith("open_id:")) return `user:${id.slice("open_id:".length)}`
  if (id.startsWith("feishu:")) return normalizeFeishuTarget(id.slice("feishu:".length))
  if (id.startsWith("oc_")) return `chat:${id}`
  return id.startsWith("ou_") || /^[a-z0-9]+$/i.test(id) ? `user:${id}` : null
}
