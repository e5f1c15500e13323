import { createHash, createPublicKey, timingSafeEqual, verify } from "node:crypto"
import { z } from "zod"
import { devicePayload } from "../protocol/device.ts"
import type { Connection } from "./connection.ts"
import type { Params } from "./methods.ts"
import { isPaired, requestPairing } from "./pairing.ts"
import { serverState } from "./server-state.ts"

const connectParams = z.looseObject({
  client: z.looseObject({ id: z.string(), mode: z.string().default(""), platform: z.string().default("") }),
  auth: z.looseObject({ token: z.string().default("") }).default({ token: "" }),
  role: z.string().default(""),
  scopes: z.array(z.string()).default([]),
  device: z
    .looseObject({
      id: z.string(),
      publicKey: z.string(),
      signature: z.string(),
      signedAt: z.number(),
      nonce: z.string(),
    })
    .optional(),
})

type ConnectParams = z.output<typeof connectParams>

/** Accepts a connection, or throws. A new connection can't call any other method. */
export function connect(params: Params, connection: Connection) {
  if (connection.client) throw new Error("already connected")
  if (!serverState.ready) throw new Error("gateway starting, try again in a moment")
  const parsed = connectParams.safeParse(params)
  if (!parsed.success) throw new Error(`invalid connect request: "${parsed.error.issues[0]?.path.join(".")}"`)
  const { client, auth, device } = parsed.data
  if (!equalsInConstantTime(auth.token, serverState.token)) throw new Error("gateway token mismatch")
  if (device) checkDevice(parsed.data, device, connection.nonce)

  // The token is enough for the application itself. Any other client also needs a device that the user has approved.
  if (client.id !== "gateway-client") {
    if (!device) throw new Error("device identity required")
    if (!isPaired(device)) {
      requestPairing({
        clientId: client.id,
        clientMode: client.mode,
        deviceId: device.id,
        publicKey: device.publicKey,
        platform: client.platform,
        remoteAddress: connection.remoteAddress,
      })
      throw new Error("pairing required")
    }
  }
  connection.client = { id: client.id, mode: client.mode, deviceId: device?.id }
  return {}
}

function checkDevice(params: ConnectParams, device: NonNullable<ConnectParams["device"]>, nonce: string) {
  const { client, auth, role, scopes } = params
  const key = Buffer.from(device.publicKey, "base64url")
  if (key.length !== 32 || createHash("sha256").update(key).digest("hex") !== device.id) {
    throw new Error("device id does not match its key")
  }
  if (device.nonce !== nonce) throw new Error("device signature is not for this connection")
  const signed = devicePayload({ ...device, client, role, scopes, token: auth.token })
  const publicKey = createPublicKey({
    key: { kty: "OKP", crv: "Ed25519", x: key.toString("base64url") },
    format: "jwk",
  })
  if (!verify(null, Buffer.from(signed), publicKey, Buffer.from(device.signature, "base64url"))) {
    throw new Error("device signature is not valid")
  }
}

export function equalsInConstantTime(one: string, other: string) {
  const digest = (text: string) => createHash("sha256").update(text).digest()
  return timingSafeEqual(digest(one), digest(other))
}
