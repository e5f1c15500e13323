/*
 * Forks real scripts from a temporary folder and checks what passes between them and the
 * application: messages, output and exit codes. The last test runs the application as a process of
 * its own, so that it can be killed.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { afterAll, expect, it } from "vitest"
import { utilityProcess } from "./index.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-utility-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

function script(name: string, code: string): string {
  const path = join(folder, name)
  writeFileSync(path, code)
  return path
}

it("a script gets its arguments and environment, and exchanges objects with the application", async () => {
  const entry = script(
    "echo.mjs",
    `process.parentPort.on("message", ({ data }) => {
       process.parentPort.postMessage({ data, args: process.argv.slice(2), env: process.env.WHO, pid: process.pid })
       process.exit(3)
     })`,
  )
  const child = utilityProcess.fork(entry, ["a b"], { env: { WHO: "me" } })
  const { pid } = child
  // The byte array arrives as one only because the channel uses advanced serialization; JSON would
  // make it a plain object.
  const data = { bytes: new Uint8Array([1, 2]), none: null }
  // Sent before the script can listen. The message waits in the channel until then.
  child.postMessage(data)
  const [answer] = await once(child, "message")
  expect(answer).toEqual({ data, args: ["a b"], env: "me", pid })
  expect(await once(child, "exit")).toEqual([3, null])
  expect(child.pid).toBeUndefined()
})

it("a script that has finished ends automatically", async () => {
  // This script never listens to its parent port, so the channel doesn't keep it alive.
  const child = utilityProcess.fork(script("short.mjs", `console.log("done")`))
  const output = text(child.stdout!)
  expect(await once(child, "exit")).toEqual([0, null])
  expect(await output).toBe("done\n")
})

it("a script ends with a killed application, after its last writes", async () => {
  const log = join(folder, "log")
  // The interval would keep the worker running forever, and its output fails once the application
  // is gone. Neither may stop the handler from writing, 100 ms after SIGTERM and well within the
  // 5000 ms before SIGKILL.
  const entry = script(
    "worker.mjs",
    `import { appendFileSync } from "node:fs"
     setInterval(() => console.log("still here"), 5)
     process.on("SIGTERM", () => setTimeout(() => {
       appendFileSync(${JSON.stringify(log)}, "written")
       process.exit()
     }, 100))
     process.parentPort.postMessage("ready")`,
  )
  const application = script(
    "application.mjs",
    `import { utilityProcess } from ${JSON.stringify(new URL("./index.ts", import.meta.url).href)}
     utilityProcess.fork(${JSON.stringify(entry)}).on("message", () => console.log("ready"))
     setInterval(() => {}, 1000)`,
  )
  const host = spawn(process.execPath, [application], { stdio: ["ignore", "pipe", "inherit"] })
  // The worker reports only after it has set its SIGTERM handler, so the kill can't come too
  // early.
  await once(host.stdout, "data")
  // SIGKILL gives the application no chance to end its children. The worker notices only that the
  // channel closes.
  host.kill("SIGKILL")
  // The worker outlives its parent for a moment, so the file is read repeatedly until it is there.
  await expect.poll(() => readFile(log, "utf8")).toBe("written")
})
