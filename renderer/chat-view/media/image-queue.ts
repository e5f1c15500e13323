const waiting: (() => void)[] = []
let isBusy = false

/** A chat can have hundreds of pictures. The newest comes first: it is the nearest to what the reader sees. */
export async function oneByOne<T>(work: () => Promise<T>): Promise<T> {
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
