/**
 * Returns the new value, with all parts that haven't changed taken from the old one (structural sharing), so that the
 * components that show them aren't rendered again. For lists and plain objects. Modifies the new value.
 */
export function reuseUnchanged<T>(before: unknown, after: T): T {
  return share(before, after) as T
}

function share(before: unknown, after: unknown): unknown {
  if (Object.is(before, after) || !isCollection(before) || !isCollection(after)) return after
  if (Array.isArray(before) !== Array.isArray(after)) return after
  const keys = Object.keys(after)
  let equal = keys.length === Object.keys(before).length
  for (const key of keys) {
    after[key] = share(before[key], after[key])
    equal &&= Object.is(before[key], after[key])
  }
  return equal ? before : after
}

const isCollection = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null
