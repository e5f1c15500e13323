import { randomUUID } from "node:crypto"
import { readFileSync } from "node:fs"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import { homePath } from "../core/paths.ts"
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
const file = (name: "pending" | "paired") => homePath("devices", `${name}.json`)

/** Not cached: the `devices` command approves by changing the same files. */
function read(name: "pending" | "paired"): Records {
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

const write = (name: "pending" | "paired", records: Records) =>
  writeFileAtomic(file(name), `${JSON.stringify(records, null, 2)}\n`)

const isSameDevice = (one: { publicKey: string }, other: { publicKey: string }) =>
  one.publicKey === other.publicKey

export const isPaired = (device: { publicKey: string }) =>
  Object.values(read("paired")).some(record => isSameDevice(record, device))

export function requestPairing(device: Omit<PairingRecord, "requestId" | "requestedAt">) {
  const pending = read("pending")
  const known = Object.values(pending).find(record => isSameDevice(record, device))
  const requestId = known?.requestId ?? randomUUID()
  write("pending", { ...pending, [requestId]: { requestId, ...device, requestedAt: Date.now() } })
}

/** Returns false if there is no such request, or it has expired. */
export function approvePairing(requestId: string): boolean {
  const pending = read("pending")
  if (!Object.hasOwn(pending, requestId)) return Object.hasOwn(read("paired"), requestId)
  const { [requestId]: record, ...others } = pending
  write("paired", { ...read("paired"), [requestId]: record! })
  write("pending", others)
  return true
}

/** Only a client that has proved a device key can let others in. The token isn't enough. */
function requireDevice({ client }: Connection) {
  if (!client?.deviceId) throw new Error("device identity required")
}

export const pairingMethods: Methods = {
  "device.pair.list": (_, connection) => {
    requireDevice(connection)
    return { pending: Object.values(read("pending")), paired: Object.values(read("paired")) }
  },
  "device.pair.approve": (params, connection) => {
    requireDevice(connection)
    const requestId = textParam(params, "requestId")
    if (!approvePairing(requestId)) throw new Error(`No device waits under the request ${requestId}`)
  },
}
