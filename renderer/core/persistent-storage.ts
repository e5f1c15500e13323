/**
 * Values that are on disk a few milliseconds after they are written, also when all processes of the application are
 * killed then. What the browser calls local storage loses the last seconds.
 */

const storeName = "values"

let database: IDBDatabase | undefined
let opening: Promise<IDBDatabase> | undefined

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open("tessro", 1)
  request.onupgradeneeded = () => request.result.createObjectStore(storeName)
  const opened = await resultOf(request)
  // A full disk closes it, and the next use opens it anew.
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

/** When a full disk closes the database, the browser can forget to tell how the work in it has ended. */
async function untilClosed<Result>(opened: IDBDatabase, work: Promise<Result>): Promise<Result> {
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
  return untilClosed(database, resultOf(database.transaction(storeName).objectStore(storeName).get(key)))
}

let unwritten = new Map<string, unknown>()
let writing: Promise<void> | undefined

/**
 * What is written without a pause comes to the disk together: a message that is sent stands in the input or in its chat,
 * and never in neither. Later writes come later to the disk too.
 */
export function writePersistent(key: string, value: unknown): Promise<void> {
  unwritten.set(key, value)
  // Before the page is drawn anew, which can take long.
  writing ??= Promise.resolve().then(writeAll)
  return writing
}

async function writeAll(): Promise<void> {
  try {
    database ??= await open()
  } finally {
    writing = undefined
  }
  const values = [...unwritten]
  unwritten = new Map()
  const transaction = database.transaction(storeName, "readwrite")
  const store = transaction.objectStore(storeName)
  for (const [key, value] of values) store.put(value, key)
  const written = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    // A full disk refuses only here what it seemed to take.
    transaction.onabort = () => reject(transaction.error)
  })
  transaction.commit()
  unflushedSince ??= Date.now()
  clearTimeout(flushing)
  flushing = setTimeout(flush, Math.min(pauseMs, unflushedSince + longestMs - Date.now()))
  await untilClosed(database, written)
}

const pauseMs = 1000
/** Some write for minutes without a pause. */
const longestMs = 10_000

let unflushedSince: number | undefined
let flushing: ReturnType<typeof setTimeout> | undefined

/**
 * The system keeps what is written in its memory for half a minute, and a power cut takes it. This brings all of it to
 * the disk. Not at each key: on a slow disk a message would wait for them all, and a page that ends would lose some.
 */
function flush(): void {
  unflushedSince = undefined
  const transaction = database?.transaction(storeName, "readwrite", { durability: "strict" })
  transaction?.objectStore(storeName).put(Date.now(), "flushed")
}
