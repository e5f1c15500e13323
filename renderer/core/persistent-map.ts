import { readPersistent, writePersistent } from "./persistent-storage.ts"

interface PersistentMapOptions<Value, Stored> {
  idOf: (value: Value) => string
  /** Returns undefined for a value that isn't to be stored. */
  toStored: (value: Value) => Stored | undefined
  fromStored: (stored: Stored) => Value
}

/** Creates a map of values by id, the oldest first, which survives a restart of the application. */
export function createPersistentMap<Value, Stored>(
  storageKey: string,
  { idOf, toStored, fromStored }: PersistentMapOptions<Value, Stored>,
) {
  const values = new Map<string, Value>()

  async function read(): Promise<void> {
    try {
      const stored = ((await readPersistent(storageKey)) ?? []) as Stored[]
      const newer = [...values.values()]
      values.clear()
      for (const value of [...stored.map(fromStored), ...newer]) values.set(idOf(value), value)
    } catch (error) {
      console.warn(`The stored ${storageKey} could not be read:`, error)
    }
  }
  let hasRead = false
  const whenRead = read().then(() => {
    hasRead = true
  })

  const write = () => {
    const stored = [...values.values()].flatMap(value => toStored(value) ?? [])
    return writePersistent(storageKey, stored)
  }

  return {
    values,
    /** Resolves once the stored values have been read. Never rejects. */
    whenRead,
    /** To be called after each change. Resolves once the values are on disk, or can't be written. */
    save: (): Promise<void> =>
      // Immediately if possible, so that other writes of the same moment share the transaction.
      (hasRead ? write() : whenRead.then(write)).catch(error =>
        console.warn(`The ${storageKey} could not be stored:`, error),
      ),
  }
}
