const waiting: (() => void)[] = []
let isBusy = false

/**
 * Runs one task at a time (a queue), since a chat can have hundreds of images. The newest task comes first: its image
 * is the nearest to what the user sees.
 */
export async function runInQueue<T>(work: () => Promise<T>): Promise<T> {
  if (isBusy) await new Promise<void>(resolve => waiting.push(resolve))
  isBusy = true
  try {
    return await work()
  } finally {
    const next = waiting.pop()
    if (next) next()
    else isBusy = false
  }
}
