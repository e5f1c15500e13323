/**
 * Values that are on disk a few milliseconds after they are written, also when all processes of the application are
 * killed then. What the browser calls local storage loses the last seconds.
 */

const storeName = "values"

let opened: Promise<IDBDatabase> | undefined

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open("tessro", 1)
  request.onupgradeneeded = () => request.result.createObjectStore(storeName)
  const database = await resultOf(request)
  database.onclose = forgetDatabase
  return database
}

/** One that could not be opened, or that a full disk has closed: the next use opens it anew. */
function forgetDatabase(): void {
  opened = undefined
}

async function openStore(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  opened ??= openDatabase().catch(error => {
    forgetDatabase()
    throw error
  })
  return (await opened).transaction(storeName, mode).objectStore(storeName)
}

function resultOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

export async function readLasting(key: string): Promise<unknown> {
  return resultOf((await openStore("readonly")).get(key))
}

/** Later writes of the same value come later to the disk too. */
export async function writeLasting(key: string, value: unknown): Promise<void> {
  const store = await openStore("readwrite")
  const written = resultOf(store.put(value, key))
  store.transaction.commit()
  await written
}
