import type { webcrypto } from "node:crypto"
import { createHash, createPrivateKey, generateKeyPairSync, sign } from "node:crypto"
import { readFileSync } from "node:fs"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { gatewayPath } from "../core/paths.ts"
import { devicePayload } from "../protocol/device.ts"

const client = { id: "cli", mode: "cli", displayName: "ACP", platform: process.platform }
const role = "operator"
const scopes = ["operator.admin"]

/** Returns the private key that identifies this device to the gateway. Creates one if there is none. */
function loadKey(): webcrypto.JsonWebKey {
  const path = gatewayPath("devices", "cli-identity.json")
  try {
    const key = JSON.parse(readFileSync(path, "utf8")) as webcrypto.JsonWebKey
    createPrivateKey({ key, format: "jwk" })
    return key
  } catch {
    const key = generateKeyPairSync("ed25519").privateKey.export({ format: "jwk" })
    replacePrivateFile(path, `${JSON.stringify(key)}\n`)
    return key
  }
}

/** Returns the parameters of the method `connect`, signed with this device's key. */
export function connectRequest(token: string, nonce: string) {
  const key = loadKey()
  const id = createHash("sha256").update(Buffer.from(key.x!, "base64url")).digest("hex")
  const signedAt = Date.now()
  const payload = devicePayload({ id, client, role, scopes, signedAt, token, nonce })
  const signature = sign(null, Buffer.from(payload), createPrivateKey({ key, format: "jwk" })).toString(
    "base64url",
  )
  return {
    minProtocol: 4,
    maxProtocol: 4,
    client,
    auth: { token },
    role,
    scopes,
    device: { id, publicKey: key.x, signature, signedAt, nonce },
  }
}
