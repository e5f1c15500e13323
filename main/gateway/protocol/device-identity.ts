import { readFileSync } from "node:fs"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { replaceFile } from "../../core/replace-file.ts"
import { openSecret, sealSecret } from "../../core/secret-text.ts"
import { type DeviceIdentity, deriveDeviceId, generateDeviceIdentity } from "./device-keys.ts"

const write = (path: string, stored: JsonObject) => replaceFile(path, `${JSON.stringify(stored, null, 2)}\n`)

function read(path: string): DeviceIdentity | undefined {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, "utf8"))
    if (!isPlainObject(stored) || stored.version !== 1) return undefined
    const { deviceId, publicKeyPem, privateKeyPem } = stored
    if (typeof deviceId !== "string" || typeof publicKeyPem !== "string") return undefined
    if (typeof privateKeyPem !== "string") return undefined
    const identity = {
      deviceId: deriveDeviceId(publicKeyPem),
      publicKeyPem,
      privateKeyPem: openSecret(privateKeyPem),
    }
    if (identity.deviceId !== deviceId) write(path, { ...stored, deviceId: identity.deviceId })
    return identity
  } catch {
    return undefined
  }
}

/** The key pair by which gateways know this installation. A lost or damaged file is replaced by a new pair. */
export function loadOrCreateDeviceIdentity(path: string): DeviceIdentity {
  const existing = read(path)
  if (existing) return existing
  const identity = generateDeviceIdentity()
  write(path, {
    version: 1,
    ...identity,
    privateKeyPem: sealSecret(identity.privateKeyPem),
    createdAtMs: Date.now(),
  })
  return identity
}
