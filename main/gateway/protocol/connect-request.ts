import { type DeviceIdentity, encodeDevicePublicKey, signDevicePayload } from "./device-keys.ts"
import type { RequestFrame } from "./frames.ts"
import { chooseProtocolVersion } from "./protocol-version.ts"

const clientId = "gateway-client"
const clientMode = "ui"
const role = "operator"
const scopes = ["operator.admin"]

export interface DeviceAuth {
  version?: "v1" | "v2"
  deviceId: string
  clientId: string
  clientMode: string
  role: string
  scopes: string[]
  signedAtMs: number
  token?: string
  nonce?: string
}

/** Returns the text that the device signs. With the nonce in it, a signature is valid for one connection only. */
export function buildDeviceAuthPayload(auth: DeviceAuth) {
  const version = auth.version ?? (auth.nonce ? "v2" : "v1")
  const fields = [
    version,
    auth.deviceId,
    auth.clientId,
    auth.clientMode,
    auth.role,
    auth.scopes.join(","),
    String(auth.signedAtMs),
    auth.token ?? "",
  ]
  if (version === "v2") fields.push(auth.nonce ?? "")
  return fields.join("|")
}

function signDevice(identity: DeviceIdentity, nonce: string, token: string | undefined) {
  const signedAt = Date.now()
  const payload = buildDeviceAuthPayload({
    deviceId: identity.deviceId,
    clientId,
    clientMode,
    role,
    scopes,
    signedAtMs: signedAt,
    token,
    nonce,
  })
  return {
    id: identity.deviceId,
    publicKey: encodeDevicePublicKey(identity.publicKeyPem),
    signature: signDevicePayload(identity.privateKeyPem, payload),
    signedAt,
    nonce,
  }
}

export interface ConnectRequestOptions {
  challengeNonce: string
  token: string | undefined
  deviceIdentity?: DeviceIdentity
  platform: string
  protocolVersion?: number
}

export function buildConnectRequest(options: ConnectRequestOptions): {
  connectId: string
  frame: RequestFrame
} {
  const { challengeNonce, token, deviceIdentity, platform } = options
  const protocol = options.protocolVersion ?? chooseProtocolVersion()
  const connectId = `connect-${Date.now()}`
  const params = {
    minProtocol: protocol,
    maxProtocol: protocol,
    client: { id: clientId, displayName: "Tessro", version: "0.1.0", platform, mode: clientMode },
    auth: { token },
    caps: ["tool-events"],
    role,
    scopes,
    device: deviceIdentity && signDevice(deviceIdentity, challengeNonce, token),
  }
  return { connectId, frame: { type: "req", id: connectId, method: "connect", params } }
}
