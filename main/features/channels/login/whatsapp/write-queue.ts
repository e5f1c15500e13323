/** Runs writes one after another (a queue). After `finish` it runs none, so that this process can be ended. */
export function createWriteQueue() {
  let last: Promise<void> = Promise.resolve()
  let isOver = false
  return {
    write(task: () => void | Promise<void>): Promise<void> {
      last = last.then(() => (isOver ? undefined : task()))
      return last
    },
    async finish(): Promise<void> {
      await last
      isOver = true
      await last
    },
  }
}
