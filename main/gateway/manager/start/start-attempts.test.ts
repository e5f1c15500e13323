import { expect, it } from "vitest"
import { StartupStderr } from "../stderr-log.ts"
import { gatewayTimings } from "../timings.ts"
import { runStartAttempts, type StartSteps } from "./start-attempts.ts"

/** Runs a start in which `waitForReady` fails with each of the given messages in turn, and then succeeds. */
async function start(failures: string[], other: Partial<StartSteps> = {}) {
  const calls: string[] = []
  const stderr = new StartupStderr()
  const step = (name: string) => async () => {
    calls.push(name)
  }
  const steps: StartSteps = {
    port: 18789,
    platform: "linux",
    timings: { ...gatewayTimings, transientRetryDelay: 0, windowsRetryDelay: 0, connectRetryDelays: [0, 0] },
    stderr,
    hasOwnedProcess: () => false,
    findExistingGateway: async () => null,
    connect: step("connect"),
    onConnectedToExistingGateway: step("existing"),
    onConnectedToManagedGateway: step("managed"),
    waitForPortFree: step("wait for port"),
    killPortConflicts: async () => [],
    beforeManagedProcessSpawn: async () => {},
    startProcess: step("spawn"),
    async waitForReady() {
      const failure = failures.shift()
      if (failure?.includes("config")) stderr.append(failure)
      if (failure) throw new Error(failure)
    },
    recoverOwnedProcess: step("recover"),
    async runDoctorRepair() {
      calls.push("repair")
      return true
    },
    onDoctorRepairSuccess() {},
    ...other,
  }
  const error = await runStartAttempts(steps, () => {}, new AbortController().signal).catch(
    (reason: Error) => reason.message,
  )
  return { calls, error }
}

const exited = (code: number) => `Gateway process exited before becoming ready (code=${code})`

it("a start fails after three transient errors, but not after two", async () => {
  expect(await start([exited(1), exited(1)])).toEqual({
    calls: ["spawn", "spawn", "spawn", "connect", "managed"],
    error: undefined,
  })
  expect((await start([exited(1), exited(1), exited(1)])).error).toBe(exited(1))
})

it("an invalid configuration is repaired only once", async () => {
  expect((await start(["invalid config"])).calls).toEqual(["spawn", "repair", "spawn", "connect", "managed"])
  const twice = await start(["invalid config", "invalid config"])
  expect(twice).toEqual({ calls: ["spawn", "repair", "spawn"], error: "invalid config" })
})

it("a process that Windows couldn't initialise is retried once more, even after the last attempt", async () => {
  const windows = exited(3221225794)
  expect((await start([exited(1), exited(1), windows])).error).toBeUndefined()
  expect((await start([windows, windows])).error).toBe(windows)
})

it("on Windows, a start first waits until the port is free", async () => {
  expect((await start([], { platform: "win32" })).calls[0]).toBe("wait for port")
})

it("while the gateway is loading, the connection is retried within the same attempt", async () => {
  let refusals = 2
  const connect = async () => {
    if (refusals-- > 0) throw new Error("gateway starting")
  }
  expect(await start([], { connect })).toEqual({ calls: ["spawn", "managed"], error: undefined })
})

it("an unresponsive gateway process of the application's own is replaced", async () => {
  let owned = true
  const result = await start(["silent"], {
    hasOwnedProcess: () => owned,
    async recoverOwnedProcess() {
      owned = false
    },
  })
  expect(result).toEqual({ calls: ["spawn", "connect", "managed"], error: undefined })
})
