import { expect, test, vi } from "vitest"
import { keyRingKey, type SecretTool } from "./key-ring.ts"
import { createSafeStorage } from "./safe-storage.ts"

function keyRing() {
  let kept = ""
  const run = vi.fn<SecretTool>(([command], input) => {
    if (command === "store") kept = input!
    return {
      status: command === "store" || kept ? 0 : 1,
      stdout: command === "store" ? "" : kept,
      stderr: "",
    }
  })
  return run
}

test("a text comes back in a later run, and not when it was changed", () => {
  const run = keyRing()
  const sealed = createSafeStorage(() => keyRingKey(run)).encryptString("s3cret ключ")
  expect(sealed.toString("latin1")).not.toContain("s3cret")
  const later = createSafeStorage(() => keyRingKey(run))
  expect(later.decryptString(sealed)).toBe("s3cret ключ")
  sealed[sealed.length - 1]! ^= 1
  expect(() => later.decryptString(sealed)).toThrow("not encrypted with the key")
  expect(() => later.decryptString(Buffer.from("x"))).toThrow("not encrypted with the key")
})

test("a key that the user keeps locked is not replaced", () => {
  const run = vi.fn<SecretTool>(([command]) =>
    command === "search"
      ? { status: 0, stdout: "[/1]\nlabel = Tessro\n", stderr: "" }
      : { status: 1, stdout: "", stderr: "" },
  )
  expect(keyRingKey(run)).toBe(undefined)
  expect(run.mock.calls.map(([args]) => args[0])).toEqual(["lookup", "search"])
})

test.each([
  ["secret-tool is missing", { status: null, stdout: "", stderr: "" }],
  [
    "no key ring answers",
    { status: 1, stdout: "", stderr: "The name org.freedesktop.secrets was not provided" },
  ],
  ["the key is not one of ours", { status: 0, stdout: "short", stderr: "" }],
])("when %s, nothing is available and no key is stored", (_name, answer) => {
  const run = vi.fn<SecretTool>(() => answer)
  let time = 0
  const storage = createSafeStorage(
    () => keyRingKey(run),
    () => time,
  )
  expect(storage.isEncryptionAvailable()).toBe(false)
  expect(() => storage.decryptString(Buffer.alloc(40))).toThrow("not available")
  expect(run.mock.calls).toEqual([[["lookup", "application", "tessro"]]])
  time = 61_000
  expect(storage.isEncryptionAvailable()).toBe(false)
  expect(run).toHaveBeenCalledTimes(2)
})
