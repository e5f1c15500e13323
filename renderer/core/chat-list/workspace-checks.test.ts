import { expect, test } from "vitest"
import { type AvailabilityMap, createWorkspaceChecks } from "./workspace-checks.ts"

const settled = () => new Promise(resolve => setTimeout(resolve))

function startChecks() {
  const requests: { path: string; answer: (available: boolean) => Promise<unknown> }[] = []
  let shown: AvailabilityMap = {}
  const checks = createWorkspaceChecks(
    path =>
      new Promise<boolean>(resolve => {
        const answer = (available: boolean) => {
          resolve(available)
          return settled()
        }
        requests.push({ path, answer })
      }),
    statuses => {
      shown = statuses
    },
  )
  return { checks, requests, shown: () => shown }
}

test("at most four folders are checked at the same time, across all passes", async () => {
  const { checks, requests, shown } = startChecks()
  checks.start(["1", "2", "3", "4", "5", "6"])
  checks.start(["6", "7"])
  await settled()
  expect(requests.map(({ path }) => path)).toEqual(["1", "2", "3", "4"])
  expect(shown()).toEqual({ 6: "checking", 7: "checking" })
  await requests[0]?.answer(true)
  await requests[1]?.answer(true)
  expect(requests.slice(4).map(({ path }) => path)).toEqual(["6", "7"])
})

test("a stale result is ignored, and the earlier status stays until the new one arrives", async () => {
  const { checks, requests, shown } = startChecks()
  checks.start(["a"])
  await settled()
  await requests[0]?.answer(false)
  expect(shown()).toEqual({ a: "unavailable" })
  checks.start(["a", "b"])
  checks.start(["a", "b"])
  await settled()
  expect(shown()).toEqual({ a: "unavailable", b: "checking" })
  const [older, newer] = requests.slice(1).filter(({ path }) => path === "a")
  await newer?.answer(true)
  await older?.answer(false)
  expect(shown()).toEqual({ a: "available", b: "checking" })
  checks.end()
  await requests.findLast(({ path }) => path === "b")?.answer(true)
  expect(shown()).toEqual({ a: "available", b: "checking" })
})
