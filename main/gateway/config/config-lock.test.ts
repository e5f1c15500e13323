/*
 * Checks that locked tasks run in the order of their calls, and that only a task still running may
 * enter the lock again. Gates, opened by hand, fix the order of events.
 */
import { expect, it } from "vitest"
import { withConfigLock } from "./config-lock.ts"

function gate() {
  let open = () => {}
  const opened = new Promise<void>(resolve => {
    open = resolve
  })
  return { open, opened }
}

it("locked tasks run one after another, even after a failure, and can lock again (reentrant)", async () => {
  const order: string[] = []
  const first = gate()
  const tasks = [
    withConfigLock(async () => {
      await first.opened
      // Without reentrancy this would wait for the task that it is part of, and never end.
      await withConfigLock(async () => order.push("inside"))
      order.push("first")
      throw new Error("failed")
    }).catch(() => {}),
    withConfigLock(async () => order.push("second")),
    withConfigLock(async () => order.push("third")),
  ]
  first.open()
  await Promise.all(tasks)
  expect(order).toEqual(["inside", "first", "second", "third"])
})

it("work that outlives its locked task acquires the lock again", async () => {
  const order: string[] = []
  const released = gate()
  const other = gate()
  let leftBehind: Promise<unknown> | undefined
  await withConfigLock(async () => {
    // The callback inherits the first task's hold, but runs only after its release.
    leftBehind = released.opened.then(() => withConfigLock(async () => order.push("left behind")))
  })
  const holder = withConfigLock(async () => {
    released.open()
    await other.opened
    order.push("holder")
  })
  // The delay gives the leftover work time to run too early, if it could.
  setTimeout(other.open, 20)
  await Promise.all([holder, leftBehind])
  expect(order).toEqual(["holder", "left behind"])
})
