import { expect, test, vi } from "vitest"
import { Parts } from "../../feature.ts"
import { initializeApp } from "./initialize-app.ts"
import { readLaunchSwitches } from "./launch-switches.ts"
import type { StartupStep } from "./step.ts"

for (const level of ["debug", "info", "warn"] as const) vi.spyOn(console, level).mockReturnValue()

function recordedSteps() {
  const order: string[] = []
  const step = (name: string, options: Partial<StartupStep> = {}): StartupStep => ({
    name,
    inTestMode: true,
    awaited: true,
    async run() {
      order.push(`${name} begins`)
      await new Promise(setImmediate)
      order.push(`${name} ends`)
    },
    ...options,
  })
  return { order, step }
}

const partsFor = (env: NodeJS.ProcessEnv) => new Parts(readLaunchSwitches(env))

test("only awaited steps hold up the next one", async () => {
  const { order, step } = recordedSteps()
  await initializeApp(partsFor({}), [step("a"), step("b", { awaited: false }), step("c")])
  expect(order.slice(0, 4)).toEqual(["a begins", "a ends", "b begins", "c begins"])
})

test("the failure of an awaited step ends the start, that of another doesn't", async () => {
  const { order, step } = recordedSteps()
  const run = () => Promise.reject(new Error("broken"))
  const steps = [step("a", { awaited: false, run }), step("b"), step("c", { run }), step("d")]
  await expect(initializeApp(partsFor({}), steps)).rejects.toThrow("broken")
  expect(order).toEqual(["b begins", "b ends"])
})

test("test mode skips the steps that aren't for it", async () => {
  const { order, step } = recordedSteps()
  const steps = [step("tray", { inTestMode: false }), step("page")]
  await initializeApp(partsFor({ TESSRO_E2E: "1" }), steps)
  expect(order).toEqual(["page begins", "page ends"])
})
