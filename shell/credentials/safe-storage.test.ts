import { expect, test, vi } from "vitest"
import { keyRingKey, type SecretTool } from "./key-ring.ts"
import { createSafeStorage } from "./safe-storage.ts"

function keyRing() {
  let kept = ""
  return vi.fn<SecretTool>(async ([command], input) => {
    if (command === "store") kept = input!
    return {
      status: command === "store" || kept ? 0 : 1,
      stdout: command === "store" ? "" : kept,
      stderr: "",
    }
  })
}

test("an encrypted text can be decrypted in a later run, unless it was changed", async () => {
  const run = keyRing()
  const first = createSafeStorage(() => keyRingKey(run))
  await first.unlock()
  const encrypted = first.encryptString("s3cret ключ")
  expect(encrypted.toString("latin1")).not.toContain("s3cret")
  const later = createSafeStorage(() => keyRingKey(run))
  await later.unlock()
  expect(later.decryptString(encrypted)).toBe("s3cret ключ")
  encrypted[encrypted.length - 1]! ^= 1
  expect(() => later.decryptString(encrypted)).toThrow("not encrypted with the key")
  expect(() => later.decryptString(Buffer.from("x"))).toThrow("not encrypted with the key")
})

test("a key that the user keeps locked isn't replaced", async () => {
  const run = vi.fn<SecretTool>(async ([command]) =>
    command === "search"
      ? { status: 0, stdout: "[/1]\nlabel = Tessro\n", stderr: "" }
      : { status: 1, stdout: "", stderr: "" },
  )
  expect(await keyRingKey(run)).toBe("closed")
  expect(run.mock.calls.map(([args]) => args[0])).toEqual(["lookup", "search"])
})

test("all callers share the key ring's open prompt, and can ask again once it was refused", async () => {
  const answers = [1, 2].map(() => Promise.withResolvers<Buffer | "closed">())
  const ask = vi.fn(() => answers[ask.mock.calls.length - 1]!.promise)
  const storage = createSafeStorage(ask)
  const asked = Promise.all([storage.unlock(), storage.unlock()])
  expect(() => storage.isEncryptionAvailable()).toThrow("not answered yet")
  answers[0]!.resolve("closed")
  expect(await asked).toEqual(["closed", "closed"])
  expect(storage.isEncryptionAvailable()).toBe(false)
  expect(ask).toHaveBeenCalledTimes(1)

  answers[1]!.resolve(Buffer.alloc(32))
  await storage.unlock()
  expect(await storage.unlock()).toBe("open")
  expect(storage.isEncryptionAvailable()).toBe(true)
  expect(ask).toHaveBeenCalledTimes(2)
})

test("a prompt of the key ring that nobody answered isn't repeated, and no key is stored", async () => {
  const run = vi.fn<SecretTool>(() => Promise.reject(new Error("timed out")))
  const storage = createSafeStorage(() => keyRingKey(run))
  expect(await storage.unlock()).toBe("unanswered")
  expect(await storage.unlock()).toBe("unanswered")
  expect(storage.isEncryptionAvailable()).toBe(false)
  expect(run).toHaveBeenCalledOnce()
})

test.each([
  ["secret-tool is missing", { status: null, stdout: "", stderr: "" }],
  [
    "no key ring responds",
    { status: 1, stdout: "", stderr: "The name org.freedesktop.secrets was not provided" },
  ],
  ["the stored key is invalid", { status: 0, stdout: "short", stderr: "" }],
])("encryption is unavailable and no key is stored if %s", async (_name, answer) => {
  const run = vi.fn<SecretTool>(async () => answer)
  const storage = createSafeStorage(() => keyRingKey(run))
  expect(await storage.unlock()).toBe("missing")
  expect(storage.isEncryptionAvailable()).toBe(false)
  expect(() => storage.decryptString(Buffer.alloc(40))).toThrow("not available")
  expect(run.mock.calls).toEqual([[["lookup", "application", "tessro"]]])
})
