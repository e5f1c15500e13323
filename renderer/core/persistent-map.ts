import { createPersistentValue } from "./persistent-value.ts"

interface PersistentMapOptions<Value, Stored> {
  idOf: (value: Value) => string
  /** Returns undefined for a value that isn't to be stored. */
  toStored: (value: Value) => Stored | undefined
  fromStored: (stored: Stored) => Value
}

/**
 * Creates a map of values by id, the oldest first. It survives a restart of the application if `save` is called after
 * each change. Until `whenRead`, the stored values are missing, and can't be deleted.
 */
export function createPersistentMap<Value, Stored>(
  storageKey: string,
  { idOf, toStored, fromStored }: PersistentMapOptions<Value, Stored>,
) {
  const values = new Map<string, Value>()
  const { whenRead, write } = createPersistentValue<Stored[]>(storageKey, stored => {
    const joined = [...stored.map(fromStored), ...values.values()]
    values.clear()
    for (const value of joined) values.set(idOf(value), value)
  })
  const valuesToStore = () => [...values.values()].flatMap(value => toStored(value) ?? [])

  return {
    values,
    /** Resolves once the stored values have been read, or have failed to be read. Never rejects. */
    whenRead,
    /** Resolves once the values are on disk, or can't be written. */
    save: (): Promise<void> =>
      write(valuesToStore).catch(error => console.warn(`The ${storageKey} could not be stored:`, error)),
  }
}
