/** Whether two JSON values are equal. A field that is undefined counts as absent. */
export function deepEqual(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (typeof one !== "object" || typeof other !== "object" || !one || !other) return false
  if (Array.isArray(one) !== Array.isArray(other)) return false
  const [fields, others] = [one as Record<string, unknown>, other as Record<string, unknown>]
  if (Array.isArray(one) && one.length !== (other as unknown[]).length) return false
  return Object.keys({ ...fields, ...others }).every(name => deepEqual(fields[name], others[name]))
}
