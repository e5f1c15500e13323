/** Freezes an object with everything in it, functions too. */
export function freezeDeep<T extends object>(value: T): T {
  for (const part of Object.values(value)) {
    if ((typeof part === "object" && part !== null) || typeof part === "function") freezeDeep(part)
  }
  return Object.freeze(value)
}
