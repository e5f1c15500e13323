import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { runCachedMaintenanceTask } from "./run-cached.ts"
import { dirSignature } from "./signatures.ts"

let folder: string
let cache: string
let runs: number

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "cached-"))
  cache = join(mkdtempSync(join(tmpdir(), "cache-")), "cache.json")
  runs = 0
})

/** Runs a task that creates a file, as an installation does, and so changes its own inputs. */
function work(isSuccess = true, readInputs: () => object = () => ({ at: dirSignature(folder) })) {
  const run = () => {
    runs++
    writeFileSync(join(folder, `${runs}`), "")
    return isSuccess
  }
  return runCachedMaintenanceTask({ name: "work", packageDir: "/gateway", readInputs, run }, cache)
}

test("a task runs again only if its inputs have changed since its last success", async () => {
  expect(await work(false)).toEqual({ executed: true, reason: "task-failed" })
  expect(await work()).toEqual({ executed: true, reason: "cache-miss" })
  expect(await work()).toEqual({ executed: false, reason: "cache-hit" })
  writeFileSync(join(folder, "new"), "")
  expect(await work()).toEqual({ executed: true, reason: "cache-miss" })
  expect(readdirSync(folder)).toEqual(["1", "2", "3", "new"])
})

test("a task whose inputs can't be read runs each time", async () => {
  const unreadable = () =>
    work(true, () => {
      throw new Error("unreadable")
    })
  expect(await unreadable()).toEqual({ executed: true, reason: "cache-unavailable" })
  expect(await unreadable()).toEqual({ executed: true, reason: "cache-unavailable" })
})

test("a corrupt cache costs one more run, and one of another version is recreated", async () => {
  writeFileSync(cache, '{ "schemaVersion": 1, "ta')
  expect(await work()).toEqual({ executed: true, reason: "cache-unavailable" })
  expect(await work()).toMatchObject({ reason: "cache-miss" })
  expect(await work()).toMatchObject({ reason: "cache-hit" })
  writeFileSync(cache, readFileSync(cache, "utf8").replace('"schemaVersion": 1', '"schemaVersion": 2'))
  expect(await work()).toMatchObject({ reason: "cache-miss" })
  expect(JSON.parse(readFileSync(cache, "utf8"))).toMatchObject({ schemaVersion: 1 })
})
