import { readPersistent, writePersistent } from "./persistent-storage.ts"

interface LastingMapOptions<Value, Kept> {
  idOf: (value: Value) => string
  /** Returns undefined for a value that isn't to be stored. */
  toKept: (value: Value) => Kept | undefined
  fromKept: (kept: Kept) => Value
}

/** Creates a map of values by id, the oldest first, which survives a reload of the page. */
export function createPersistentMap<Value, Kept>(
  storageKey: string,
  { idOf, toKept, fromKept }: LastingMapOptions<Value, Kept>,
) {
  const values = new Map<string, Value>()

  async function read(): Promise<void> {
    try {
      const kept = ((await readPersistent(storageKey)) ?? []) as Kept[]
      const newer = [...values.values()]
      values.clear()
      for (const value of [...kept.map(fromKept), ...newer]) values.set(idOf(value), value)
    } catch (error) {
      console.warn(`The stored ${storageKey} could not be read:`, error)
    }
  }
  let hasRead = false
  const isRead = read().then(() => {
    hasRead = true
  })

  const write = () => {
    const kept = [...values.values()].flatMap(value => toKept(value) ?? [])
    return writePersistent(storageKey, kept)
  }

  return {
    values,
    /** Resolves once the stored values have been read. Never rejects. */
    isRead,
    /** To be called after each change. Resolves once the values are on disk, or can't be written. */
    save: (): Promise<void> =>
      // Immediately if possible, so that other writes of the same moment share the transaction.
      (hasRead ? write() : isRead.then(write)).catch(error =>
        console.warn(`The ${storageKey} could not be stored:`, error),
      ),
  }
}
