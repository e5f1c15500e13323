import { readFileSync, rmSync } from "node:fs"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { statePath } from "../core/paths.ts"
import { serverState } from "./server-state.ts"

/** How to reach the running gateway, for ACP children and the `devices` command. */
export type RuntimeFile = { port: number; pid: number; token: string }

const path = () => statePath("run", "gateway.json")

export function writeRuntimeFile() {
  const content: RuntimeFile = { port: serverState.port, pid: process.pid, token: serverState.token }
  try {
    replacePrivateFile(path(), `${JSON.stringify(content)}\n`)
  } catch (error) {
    // Without this file, no chat finds the gateway, so it is written as soon as a full disk has space again.
    setTimeout(retryWrite, 2000).unref()
    throw error
  }
}

function retryWrite() {
  try {
    writeRuntimeFile()
  } catch {
    // Already logged after the first attempt.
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
  // The next gateway may already have written its own file.
  if (readRuntimeFile()?.pid === process.pid) rmSync(path(), { force: true })
}
