import { readFileSync, rmSync } from "node:fs"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import { statePath } from "../core/paths.ts"
import { state } from "./state.ts"

/** Where the running gateway can be reached: read by the ACP children. */
export type RuntimeFile = { port: number; pid: number; token: string }

const path = () => statePath("run", "gateway.json")

export function writeRuntimeFile() {
  const content: RuntimeFile = { port: state.port, pid: process.pid, token: state.token }
  try {
    writeFileAtomic(path(), `${JSON.stringify(content)}\n`)
  } catch (error) {
    // Without it no chat finds this gateway: it has to come as soon as a full disk has room again.
    setTimeout(tryAgain, 2000).unref()
    throw error
  }
}

function tryAgain() {
  try {
    writeRuntimeFile()
  } catch {
    // Logged the first time.
  }
}

export function readRuntimeFile(): RuntimeFile | undefined {
  try {
    return JSON.parse(readFileSync(path(), "utf8")) as RuntimeFile
  } catch {
    return undefined
  }
}

export function removeRuntimeFile() {
  // A successor may have written its own already.
  if (readRuntimeFile()?.pid === process.pid) rmSync(path(), { force: true })
}
