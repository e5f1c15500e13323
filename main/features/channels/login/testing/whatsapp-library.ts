import { EventEmitter } from "node:events"
import { mkdirSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"

/**
 * A fake of the library that connects to WhatsApp, whose service can't be simulated. The environment variable lists
 * what happens on each connection, in order.
 */
export const stepsVariable = "TESSRO_TEST_WHATSAPP_STEPS"

/** A number is the status code with which the service closes the connection. */
export type Step = "code" | "keys" | "open" | number

export const DisconnectReason = { loggedOut: 401 }

export const fetchLatestWaWebVersion = async () => ({ version: [2, 3000, 1] })

interface Auth {
  creds: { connections?: number }
  keys: { set(data: object): Promise<void> }
}

export async function useMultiFileAuthState(folder: string) {
  mkdirSync(folder, { recursive: true })
  const creds: Auth["creds"] = {}
  const write = (name: string, content: object) => writeFile(join(folder, name), JSON.stringify(content))
  const keys: Auth["keys"] = { set: data => write("session.json", data) }
  return { state: { creds, keys }, saveCreds: () => write("creds.json", creds) }
}

const connections: Step[][] = JSON.parse(process.env[stepsVariable] ?? "[]")
let made = 0

export function makeWASocket({ auth }: { auth: Auth }) {
  const ev = new EventEmitter()
  const steps = connections[made++] ?? []
  async function play() {
    for (const step of steps) {
      await nextTurn()
      if (step === "code") ev.emit("connection.update", { qr: `code of connection ${made}` })
      else if (step === "open") ev.emit("connection.update", { connection: "open" })
      else if (step === "keys") {
        auth.creds.connections = made
        await auth.keys.set({ made })
        ev.emit("creds.update")
      } else {
        const error = Object.assign(new Error(`Ended with ${step}`), { output: { statusCode: step } })
        ev.emit("connection.update", { connection: "close", lastDisconnect: { error } })
      }
    }
  }
  void play()
  return { ev, end() {} }
}
