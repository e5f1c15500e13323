import { readPersistent, writePersistent } from "./persistent-storage.ts"

interface LastingMapOptions<Value, Kept> {
  idOf: (value: Value) => string
  /** Nothing for a value that ends with the page. */
  toKept: (value: Value) => Kept | undefined
  fromKept: (kept: Kept) => Value
}

/** Values by their ids, the oldest first, which the next page takes over. */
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
      console.warn(`The ${storageKey} of the last page could not be read:`, error)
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
    /** What an earlier page has left is there when this settles. */
    isRead,
    /** To be called after each change. Settles when it is on disk, or can't be. */
    save: (): Promise<void> =>
      // At once if possible, so that what is written beside it comes to the disk together with it.
      (hasRead ? write() : isRead.then(write)).catch(error =>
        console.warn(`The ${storageKey} could not be kept:`, error),
      ),
  }
}
