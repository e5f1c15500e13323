import { existsSync, readFileSync } from "node:fs"
import { isPlainObject } from "../../../common/plain-object.ts"
import { decryptSecret, encryptSecret, isEncrypted, isKeyRingOpen } from "../../core/encrypt-secret.ts"
import { quarantineFile } from "../../core/files/quarantine-file.ts"
import { writeFileAtomicSync } from "../../core/files/write-file-atomic.ts"
import { logger } from "../../core/logger.ts"
import { type DeviceIdentity, deriveDeviceId, generateDeviceIdentity } from "./device-keys.ts"

/** `privateKeyPem` is as `encryptSecret` returns it. */
type StoredIdentity = DeviceIdentity & { version: 1 }

const write = (path: string, stored: object) =>
  writeFileAtomicSync(path, `${JSON.stringify(stored, null, 2)}\n`)

/**
 * Returns the key pair by which gateways recognise this installation. If the file is lost or corrupt, creates a new
 * pair, and keeps the corrupt file beside it. While the key ring is locked or missing, an encrypted file stays as it
 * is, and each start uses a temporary pair.
 */
export function loadOrCreateDeviceIdentity(path: string): DeviceIdentity {
  const stored = read(path)
  try {
    if (stored) return decryptIdentity(path, stored)
  } catch (error) {
    if (isEncrypted(stored!.privateKeyPem) && !isKeyRingOpen()) {
      logger.warn("The device identity can't be decrypted now; using a temporary one for this run:", error)
      return generateDeviceIdentity()
    }
  }
  if (existsSync(path)) quarantineFile(path)
  const identity = generateDeviceIdentity()
  write(path, {
    version: 1,
    ...identity,
    privateKeyPem: encryptSecret(identity.privateKeyPem),
    createdAtMs: Date.now(),
  })
  return identity
}

function read(path: string): StoredIdentity | undefined {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, "utf8"))
    if (!isPlainObject(stored) || stored.version !== 1) return undefined
    const texts = [stored.deviceId, stored.publicKeyPem, stored.privateKeyPem]
    return texts.every(text => typeof text === "string") ? (stored as unknown as StoredIdentity) : undefined
  } catch {
    return undefined
  }
}

/**
 * Decrypts the stored identity. Corrects a wrong id in the file, and encrypts a key that was stored without a key ring.
 */
function decryptIdentity(path: string, stored: StoredIdentity): DeviceIdentity {
  const { publicKeyPem } = stored
  const deviceId = deriveDeviceId(publicKeyPem)
  const privateKeyPem = decryptSecret(stored.privateKeyPem)
  const encryptedKey = isEncrypted(stored.privateKeyPem) ? stored.privateKeyPem : encryptSecret(privateKeyPem)
  if (deviceId !== stored.deviceId || encryptedKey !== stored.privateKeyPem) {
    write(path, { ...stored, deviceId, privateKeyPem: encryptedKey })
  }
  return { deviceId, publicKeyPem, privateKeyPem }
}
