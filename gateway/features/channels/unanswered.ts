import { createHash } from "node:crypto"
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { log } from "../../config/log.ts"
import { statePath } from "../../config/paths.ts"
import { replaceFile } from "../../config/write-file.ts"
import type { Incoming } from "./channel.ts"
import type { Recipient } from "./deliver.ts"

/** A message whose answer has not been sent yet, for a program that is ended in the meantime. */
export type Unanswered = { runId: string; sessionKey: string; recipient: Recipient; message: Incoming }

const folder = (...name: string[]) => statePath("state", "unanswered", ...name)

/** The ids are the services' own, and no names for files. */
const fileOf = (runId: string) => folder(`${createHash("sha256").update(runId).digest("hex")}.json`)

export const keepUnanswered = (entry: Unanswered) =>
  void replaceFile(fileOf(entry.runId), JSON.stringify(entry), { mode: 0o600 })

export const dropUnanswered = (runId: string) => rmSync(fileOf(runId), { force: true })

export function allUnanswered(): Unanswered[] {
  mkdirSync(folder(), { recursive: true, mode: 0o700 })
  return readdirSync(folder()).flatMap(name => {
    try {
      return JSON.parse(readFileSync(folder(name), "utf8")) as Unanswered
    } catch (error) {
      log.error(`${folder(name)} cannot be read: ${(error as Error).message}`)
      return []
    }
  })
}
