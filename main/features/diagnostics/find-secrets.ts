import { glob, readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { getAllSettings } from "../../core/settings/settings-store.ts"
import {
  getBrantlixConfigPath,
  getBrantlixStateDir,
  getPrivateConfigPath,
} from "../../gateway/config/paths.ts"

const minLength = 8

/**
 * Finds the value in `"botToken":"abc"`, and also in `botToken:abc`, since quotes can be missing in a corrupt file.
 * Finds nothing in `"keyboard":"abc"`.
 */
const namedSecret =
  /(?:key|token|secret|password|"access"|"refresh")["']?\s*[:=]\s*(?:"([^"\\]*(?:\\.[^"\\]*)*)|'([^']*)|([^\s"',{}[\]]+))/gi
const passwordInAddress = /:\/\/[^\s/:@"']*:([^\s/@"']+)@/g

/**
 * Returns the keys, tokens and passwords that the application and its gateway know, to recognise them in other texts.
 */
export async function findSecrets(): Promise<string[]> {
  const texts = [JSON.stringify(process.env), JSON.stringify(await getAllSettings()), ...(await readFiles())]
  const found = texts.flatMap(text => [
    ...Array.from(text.matchAll(namedSecret), match => match[1] ?? match[2] ?? match[3] ?? ""),
    ...Array.from(text.matchAll(passwordInAddress), match => match[1]!),
  ])
  // A password that equals the user's name is part of every path. Masking it there would reveal it.
  const folders = homedir() + getBrantlixStateDir()
  return [...new Set(found.flatMap(possibleValues))].filter(
    secret => secret.length >= minLength && !folders.includes(secret),
  )
}

async function readFiles(): Promise<string[]> {
  const agents = glob("agents/*/agent/auth-profiles.json", { cwd: getBrantlixStateDir() })
  const profiles = (await Array.fromAsync(agents)).map(path => join(getBrantlixStateDir(), path))
  const paths = [getBrantlixConfigPath(), getPrivateConfigPath(), ...profiles]
  return Promise.all(paths.map(path => readFile(path, "utf8").catch(() => "")))
}

/**
 * Returns the possible meanings of a value: it can be escaped as in JSON or in a URL, or end too late because its
 * closing quote is missing.
 */
function possibleValues(value: string): string[] {
  const meant = attempt(() => JSON.parse(`"${value}"`)) || value
  return [meant, attempt(() => decodeURIComponent(meant)), value.replace(/[\s,}\]]+$/, "")]
}

function attempt(decode: () => string): string {
  try {
    return decode()
  } catch {
    return ""
  }
}
