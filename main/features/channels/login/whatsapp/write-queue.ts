/** One write after another, and none any more after the last: this process may be ended then. */
export function orderlyWrites() {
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
