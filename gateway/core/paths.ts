import { homedir } from "node:os"
import { join, resolve } from "node:path"

/** Expands a leading `~` and makes the path absolute; a blank text counts as not given. */
export function expandPath(value: string | undefined): string | undefined {
  const text = value?.trim()
  if (!text) return undefined
  return resolve(text.replace(/^~(?=$|[/\\])/, homedir()))
}

/** The fixed folder of this program: devices, logs and skills stay here even when the state lies elsewhere. */
export const homeDir = () => join(homedir(), ".brantlix")

export const stateDir = () => expandPath(process.env.BRANTLIX_STATE_DIR) ?? homeDir()

export const configFile = () =>
  expandPath(process.env.BRANTLIX_CONFIG_PATH) ?? join(stateDir(), "brantlix.json")

export const statePath = (...parts: string[]) => join(stateDir(), ...parts)
export const homePath = (...parts: string[]) => join(homeDir(), ...parts)
