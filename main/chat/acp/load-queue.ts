export type LoadQueue = <T>(task: () => Promise<T>, signal?: AbortSignal) => Promise<T>

/**
 * Creates a queue that runs one load at a time. An aborted load rejects immediately. If it had started, it continues in
 * the background, and the next one starts.
 */
export function createLoadQueue(): LoadQueue {
  let tail: Promise<unknown> = Promise.resolve()
  return async (task, signal) => {
    const previous = tail
    const own = Promise.withResolvers<void>()
    tail = own.promise
    try {
      await raceAbortSignal(previous, signal)
    } catch (error) {
      previous.then(() => own.resolve())
      throw error
    }
    try {
      return await raceAbortSignal(task(), signal)
    } finally {
      own.resolve()
    }
  }
}

async function raceAbortSignal<T>(operation: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return operation
  const aborted = Promise.withResolvers<never>()
  const abort = () => aborted.reject(new Error("ACP recovery session load cancelled"))
  signal.addEventListener("abort", abort)
  if (signal.aborted) abort()
  try {
    return await Promise.race([aborted.promise, operation])
  } finally {
    signal.removeEventListener("abort", abort)
  }
}
