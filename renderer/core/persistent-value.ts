import { readPersistent, writePersistent } from "./persistent-storage.ts"

/**
 * A persistent value, which is read once and then written as a whole. `join` puts what was stored before the current
 * value.
 *
 * A database that is closed for a moment must not cost what it contains: after a failed read, the first write retries
 * the read. If that fails as well, this and all later values are stored separately, and the next start joins both.
 */
export function createPersistentValue<Stored>(storageKey: string, join: (stored: Stored) => void) {
  const separateKey = `${storageKey}-separate`
  let hasSeparateValue = false

  /** Returns whether the read has succeeded, also if nothing is stored. */
  async function read(key: string): Promise<boolean> {
    try {
      const stored = (await readPersistent(key)) as Stored | undefined
      if (stored === undefined) return true
      join(stored)
      if (key === separateKey) hasSeparateValue = true
      return true
    } catch (error) {
      console.warn(`The stored ${key} could not be read:`, error)
      return false
    }
  }

  /** Undefined until the first read has succeeded, or the second one has ended. */
  let keyToWrite: string | undefined
  const whenRead = (async () => {
    // First, since it is newer: `join` puts what is read later before it.
    await read(separateKey)
    if (await read(storageKey)) keyToWrite = storageKey
  })()

  let retry: Promise<void> | undefined
  async function retryFailedRead(): Promise<void> {
    await whenRead
    keyToWrite ??= (await read(storageKey)) ? storageKey : separateKey
  }

  return {
    /** Resolves once the stored value has been read, or has failed to be read. Never rejects. */
    whenRead,

    /**
     * Resolves once the value is on disk, and rejects if it can't be written. Calls `getValue` immediately if possible,
     * so that other writes of the same moment share the transaction.
     */
    async write(getValue: () => Stored): Promise<void> {
      if (!keyToWrite) {
        retry ??= retryFailedRead()
        await retry
      }
      const writes = [writePersistent(keyToWrite!, getValue())]
      // The current value contains the separate one, which is removed in the same transaction.
      const isJoined = hasSeparateValue && keyToWrite === storageKey
      if (isJoined) writes.push(writePersistent(separateKey, undefined))
      await Promise.all(writes)
      if (isJoined) hasSeparateValue = false
    },
  }
}
