/**
 * Persistent values, in IndexedDB. A few milliseconds after they are written, they survive even if all processes of the
 * application are killed. `localStorage` would lose the last seconds.
 */

const storeName = "values"

let database: IDBDatabase | undefined
let opening: Promise<IDBDatabase> | undefined

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open("tessro", 1)
  request.onupgradeneeded = () => request.result.createObjectStore(storeName)
  const opened = await resultOf(request)
  // The browser closes the database when the disk is full. The next use opens it again.
  opened.onclose = () => {
    database = undefined
  }
  return opened
}

function open(): Promise<IDBDatabase> {
  opening ??= openDatabase().finally(() => {
    opening = undefined
  })
  return opening
}

function resultOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** Rejects when the database closes: if a full disk is the reason, the browser may emit no event for pending work. */
async function rejectIfClosed<Result>(opened: IDBDatabase, work: Promise<Result>): Promise<Result> {
  const closed = Promise.withResolvers<never>()
  const giveUp = () => closed.reject(new Error("The browser has closed its database. Is the disk full?"))
  opened.addEventListener("close", giveUp)
  try {
    return await Promise.race([work, closed.promise])
  } finally {
    opened.removeEventListener("close", giveUp)
  }
}

export async function readPersistent(key: string): Promise<unknown> {
  database ??= await open()
  return rejectIfClosed(database, resultOf(database.transaction(storeName).objectStore(storeName).get(key)))
}

let pendingWrites = new Map<string, unknown>()
let writing: Promise<void> | undefined

/**
 * Stores a value. Writes without a pause between them share one transaction, so that after a crash, a message that was
 * being sent is either in the composer or in its chat, never in neither. Later writes also reach the disk later.
 */
export function writePersistent(key: string, value: unknown): Promise<void> {
  pendingWrites.set(key, value)
  // Runs before the next rendering, which can take long.
  writing ??= Promise.resolve().then(writeAll)
  return writing
}

async function writeAll(): Promise<void> {
  try {
    database ??= await open()
  } finally {
    writing = undefined
  }
  const values = [...pendingWrites]
  pendingWrites = new Map()
  const transaction = database.transaction(storeName, "readwrite")
  const store = transaction.objectStore(storeName)
  for (const [key, value] of values) store.put(value, key)
  const written = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    // On a full disk, only this reports that writes have failed which had seemed to succeed.
    transaction.onabort = () => reject(transaction.error)
  })
  transaction.commit()
  unflushedSince ??= Date.now()
  clearTimeout(flushTimer)
  flushTimer = setTimeout(flush, Math.min(flushDelayMs, unflushedSince + maxFlushDelayMs - Date.now()))
  await rejectIfClosed(database, written)
}

const flushDelayMs = 1000
/** Limits the debounce, since some users write for minutes without a pause. */
const maxFlushDelayMs = 10_000

let unflushedSince: number | undefined
let flushTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Flushes all earlier writes to the disk: the operating system keeps them in memory for half a minute, and a power cut
 * would lose them. This doesn't happen at each key press: on a slow disk, a message would wait for all the flushes, and
 * a page that closes would lose some.
 */
function flush(): void {
  unflushedSince = undefined
  const transaction = database?.transaction(storeName, "readwrite", { durability: "strict" })
  transaction?.objectStore(storeName).put(Date.now(), "flushed")
}
