import { randomUUID } from "node:crypto"
import { readFileSync } from "node:fs"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { gatewayPath } from "../core/paths.ts"
import type { Connection } from "./connection.ts"
import { type Methods, textParam } from "./methods.ts"

export type PairingRecord = {
  requestId: string
  clientId: string
  clientMode: string
  deviceId: string
  publicKey: string
  platform: string
  remoteAddress: string
  requestedAt: number
}

type Records = Record<string, PairingRecord>

const requestTimeoutMs = 10 * 60_000
const file = (name: "pending" | "paired") => gatewayPath("devices", `${name}.json`)

/**
 * Reads the devices that are paired, or whose requests are pending and haven't expired. Not cached: the `devices`
 * command approves by changing the same files.
 */
function readDevices(name: "pending" | "paired"): Records {
  try {
    const records = JSON.parse(readFileSync(file(name), "utf8")) as Records
    const isOpen = ({ requestedAt }: PairingRecord) =>
      name === "paired" || Date.now() - requestedAt < requestTimeoutMs
    return Object.fromEntries(Object.entries(records).filter(([, record]) => record && isOpen(record)))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT" || error instanceof SyntaxError) return {}
    throw error
  }
}

const writeDevices = (name: "pending" | "paired", records: Records) =>
  replacePrivateFile(file(name), `${JSON.stringify(records, null, 2)}\n`)

const isSameDevice = (one: { publicKey: string }, other: { publicKey: string }) =>
  one.publicKey === other.publicKey

export const isPaired = (device: { publicKey: string }) =>
  Object.values(readDevices("paired")).some(record => isSameDevice(record, device))

export function requestPairing(device: Omit<PairingRecord, "requestId" | "requestedAt">) {
  const pending = readDevices("pending")
  const known = Object.values(pending).find(record => isSameDevice(record, device))
  const requestId = known?.requestId ?? randomUUID()
  writeDevices("pending", { ...pending, [requestId]: { requestId, ...device, requestedAt: Date.now() } })
}

/** Pairs the device of a request. Returns false if there is no such request, or it has expired. */
export function approvePairing(requestId: string): boolean {
  const pending = readDevices("pending")
  if (!Object.hasOwn(pending, requestId)) return Object.hasOwn(readDevices("paired"), requestId)
  const { [requestId]: record, ...others } = pending
  writeDevices("paired", { ...readDevices("paired"), [requestId]: record! })
  writeDevices("pending", others)
  return true
}

/** Throws unless the client has proved a device key: only such a client can let others in. The token isn't enough. */
function requireDevice({ client }: Connection) {
  if (!client?.deviceId) throw new Error("device identity required")
}

export const pairingMethods: Methods = {
  "device.pair.list": (_, connection) => {
    requireDevice(connection)
    return { pending: Object.values(readDevices("pending")), paired: Object.values(readDevices("paired")) }
  },
  "device.pair.approve": (params, connection) => {
    requireDevice(connection)
    const requestId = textParam(params, "requestId")
    if (!approvePairing(requestId)) throw new Error(`No device waits under the request ${requestId}`)
  },
}
