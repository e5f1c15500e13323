/** Simulates local storage in a unit test. If the next page gets it as well, it shows what survives a restart. */
export function createTestStorage() {
  const items = new Map<string, string>()
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
    removeItem: (key: string) => items.delete(key),
  }
}
