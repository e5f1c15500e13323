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
  /** What hasn't been read yet. The newer value is first, since `join` puts the next one before it. */
  const unreadKeys = new Set([separateKey, storageKey])

  async function readAll(): Promise<void> {
    // All at once, since the first chat waits for it. Often only the first use of a closed database fails.
    const reads = [...unreadKeys].map(key => ({
      key,
      reading: readPersistent(key).catch(() => readPersistent(key)),
    }))
    await Promise.allSettled(reads.map(({ reading }) => reading))
    for (const { key, reading } of reads) {
      try {
        const stored = (await reading) as Stored | undefined
        if (stored !== undefined) {
          join(stored)
          if (key === separateKey) hasSeparateValue = true
        }
        unreadKeys.delete(key)
      } catch (error) {
        console.warn(`The stored ${key} could not be read:`, error)
      }
    }
  }

  /** Undefined until the first read has succeeded, or the second one has ended. */
  let keyToWrite: string | undefined
  const whenRead = readAll().then(() => {
    if (!unreadKeys.has(storageKey)) keyToWrite = storageKey
  })

  let retry: Promise<void> | undefined
  async function retryFailedRead(): Promise<void> {
    await whenRead
    if (keyToWrite) return
    await readAll()
    keyToWrite = unreadKeys.has(storageKey) ? separateKey : storageKey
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
