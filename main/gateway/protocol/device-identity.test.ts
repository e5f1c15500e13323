import { createPublicKey, verify } from "node:crypto"
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { safeStorage } from "../../../shell/fake-shell.ts"
import { buildConnectRequest } from "./connect-request.ts"
import { loadOrCreateDeviceIdentity } from "./device-identity.ts"

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tessro-identity-"))
  path = join(folder, "new", "identity.json")
})
afterEach(() => rmSync(folder, { recursive: true }))

const stored = () => JSON.parse(readFileSync(path, "utf8"))

it("the identity is created once, only for its owner, and its signature is valid", () => {
  const identity = loadOrCreateDeviceIdentity(path)
  expect(loadOrCreateDeviceIdentity(path)).toEqual(identity)
  expect(statSync(path).mode & 0o777).toBe(0o600)

  const { frame } = buildConnectRequest({
    challengeNonce: "n",
    token: undefined,
    deviceIdentity: identity,
    platform: "linux",
  })
  const { device } = frame.params as { device: Record<string, string> }
  const payload = `v2|${identity.deviceId}|gateway-client|ui|operator|operator.admin|${device.signedAt}||n`
  const signature = Buffer.from(device.signature!, "base64url")
  expect(verify(null, Buffer.from(payload), createPublicKey(identity.publicKeyPem), signature)).toBe(true)
})

it("a wrong device id in the file is corrected", () => {
  const identity = loadOrCreateDeviceIdentity(path)
  const file = stored()
  writeFileSync(path, JSON.stringify({ ...file, deviceId: "someone else" }))
  expect(loadOrCreateDeviceIdentity(path)).toEqual(identity)
  expect(stored()).toEqual(file)
})

it("a run without the key ring keeps the stored identity, and its own is encrypted later", () => {
  const keyRing = vi.spyOn(safeStorage, "isEncryptionAvailable").mockReturnValue(false)
  const identity = loadOrCreateDeviceIdentity(path)
  expect(stored().privateKeyPem).toBe(identity.privateKeyPem)
  keyRing.mockReturnValue(true)
  expect(loadOrCreateDeviceIdentity(path)).toEqual(identity)
  expect(stored().privateKeyPem).toMatch(/^enc:v1:/)

  keyRing.mockReturnValue(false)
  vi.spyOn(safeStorage, "decryptString").mockImplementationOnce(() => {
    throw new Error("The key ring is not available.")
  })
  expect(loadOrCreateDeviceIdentity(path)).not.toEqual(identity)
  keyRing.mockRestore()
  expect(loadOrCreateDeviceIdentity(path)).toEqual(identity)
})

it.for(["{ half", '{"version":2}'])(
  "a file with the content %s is replaced, and kept beside the new one",
  content => {
    const { deviceId } = loadOrCreateDeviceIdentity(path)
    writeFileSync(path, content)
    expect(loadOrCreateDeviceIdentity(path).deviceId).not.toBe(deviceId)
    expect(stored().version).toBe(1)
    expect(readFileSync(`${path}.tessro-corrupt`, "utf8")).toBe(content)
  },
)
