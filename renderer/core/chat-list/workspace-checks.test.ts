import { expect, test } from "vitest"
import { type AvailabilityMap, createWorkspaceChecks } from "./workspace-checks.ts"

const settled = () => new Promise(resolve => setTimeout(resolve))

function startChecks() {
  const asked: { path: string; answer: (available: boolean) => Promise<unknown> }[] = []
  let shown: AvailabilityMap = {}
  const checks = createWorkspaceChecks(
    path =>
      new Promise<boolean>(resolve => {
        const answer = (available: boolean) => {
          resolve(available)
          return settled()
        }
        asked.push({ path, answer })
      }),
    statuses => {
      shown = statuses
    },
  )
  return { checks, asked, shown: () => shown }
}

test("no more than four folders are looked up at a time, whatever pass they belong to", async () => {
  const { checks, asked, shown } = startChecks()
  checks.start(["1", "2", "3", "4", "5", "6"])
  checks.start(["6", "7"])
  await settled()
  expect(asked.map(({ path }) => path)).toEqual(["1", "2", "3", "4"])
  expect(shown()).toEqual({ 6: "checking", 7: "checking" })
  await asked[0]?.answer(true)
  await asked[1]?.answer(true)
  expect(asked.slice(4).map(({ path }) => path)).toEqual(["6", "7"])
})

test("the answer of an older pass doesn't count, and what is known stays until the new one comes", async () => {
  const { checks, asked, shown } = startChecks()
  checks.start(["a"])
  await settled()
  await asked[0]?.answer(false)
  expect(shown()).toEqual({ a: "unavailable" })
  checks.start(["a", "b"])
  checks.start(["a", "b"])
  await settled()
  expect(shown()).toEqual({ a: "unavailable", b: "checking" })
  const [older, newer] = asked.slice(1).filter(({ path }) => path === "a")
  await newer?.answer(true)
  await older?.answer(false)
  expect(shown()).toEqual({ a: "available", b: "checking" })
  checks.end()
  await asked.findLast(({ path }) => path === "b")?.answer(true)
  expect(shown()).toEqual({ a: "available", b: "checking" })
})
