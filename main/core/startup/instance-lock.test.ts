import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { acquireInstanceLock, readInstanceLock } from "./instance-lock.ts"

const structured = (change: object) =>
  JSON.stringify({ schema: "tessro-instance-lock", version: 1, pid: 12, ...change })

let userDataDir: string
let lockPath: string
const acquire = (options = {}) =>
  acquireInstanceLock({ userDataDir, lockName: "tessro", pid: 100, ...options })

beforeEach(() => {
  vi.spyOn(console, "info").mockReset().mockReturnValue()
  userDataDir = mkdtempSync(join(tmpdir(), "lock-"))
  lockPath = join(userDataDir, "tessro.instance.lock")
})

test.each([
  ["4242", { kind: "legacy", pid: 4242 }],
  [" 007\n", { kind: "legacy", pid: 7 }],
  ["0", { kind: "unknown" }],
  ["-5", { kind: "unknown" }],
  ["abc", { kind: "unknown" }],
  ["null", { kind: "unknown" }],
  [structured({}), { kind: "structured", pid: 12 }],
  [structured({ version: 2 }), { kind: "unknown" }],
  [structured({ pid: "12" }), { kind: "unknown" }],
])("parses the lock file's text %j", (text, content) => {
  writeFileSync(lockPath, text)
  expect(readInstanceLock(lockPath)).toEqual(content)
})

test("a stale lock file is replaced, and releasing a lock removes only its own file", () => {
  writeFileSync(lockPath, "4242")
  const lock = acquire()
  expect(console.info).toHaveBeenCalledWith(
    "[Tessro] Force-cleaned stale instance lock (pid=4242, format=legacy)",
  )
  expect(readFileSync(lockPath, "utf8")).toBe("100")
  writeFileSync(lockPath, "200")
  lock.release()
  expect(existsSync(lockPath)).toBe(true)

  const second = acquire()
  second.release()
  expect(existsSync(lockPath)).toBe(false)
})

test("a lock file that appears during the acquisition counts, unless its owner has ended", () => {
  // The log line about the stale file is written between its removal and the creation of the new one.
  const appears = (text: string) => {
    writeFileSync(lockPath, "4242")
    vi.mocked(console.info).mockImplementationOnce(() => writeFileSync(lockPath, text))
  }
  appears("300")
  expect(acquire({ isPidAlive: () => true })).toMatchObject({
    acquired: false,
    ownerPid: 300,
    ownerFormat: "legacy",
  })
  appears("300")
  expect(acquire({ isPidAlive: () => false }).acquired).toBe(true)
  appears("abc")
  expect(acquire({ isPidAlive: () => false })).toMatchObject({ acquired: false, ownerFormat: "unknown" })
})

test("acquiring a lock fails with an error if its file can't be created", () => {
  const lock = acquireInstanceLock({ userDataDir, lockName: "no/such/folder" })
  expect(lock).toMatchObject({ acquired: false, error: { code: "ENOENT" } })
})
