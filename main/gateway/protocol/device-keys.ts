import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from "node:crypto"

export interface DeviceIdentity {
  deviceId: string
  publicKeyPem: string
  privateKeyPem: string
}

/** The bytes before the 32 bytes of the key in an Ed25519 public key (RFC 8410). */
const ed25519Header = Buffer.from("302a300506032b6570032100", "hex")

export function extractRawPublicKey(publicKeyPem: string): Buffer {
  const der = createPublicKey(publicKeyPem).export({ type: "spki", format: "der" })
  const isEd25519 = der.length === 44 && der.subarray(0, ed25519Header.length).equals(ed25519Header)
  return isEd25519 ? der.subarray(ed25519Header.length) : der
}

export const deriveDeviceId = (publicKeyPem: string) =>
  createHash("sha256").update(extractRawPublicKey(publicKeyPem)).digest("hex")

export const base64UrlEncode = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64url")

export const encodeDevicePublicKey = (publicKeyPem: string) =>
  base64UrlEncode(extractRawPublicKey(publicKeyPem))

export const signDevicePayload = (privateKeyPem: string, payload: string) =>
  base64UrlEncode(sign(null, Buffer.from(payload), createPrivateKey(privateKeyPem)))

export function generateDeviceIdentity(): DeviceIdentity {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519", {
    publicKeyEncoding: { type: "spki", format: "pem" },
    privateKeyEncoding: { type: "pkcs8", format: "pem" },
  })
  return { deviceId: deriveDeviceId(publicKey), publicKeyPem: publicKey, privateKeyPem: privateKey }
}
