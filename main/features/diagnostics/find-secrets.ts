import { glob, readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { getAllSettings } from "../../core/settings/settings-store.ts"
import {
  getBrantlixConfigPath,
  getBrantlixStateDir,
  getPrivateConfigPath,
} from "../../gateway/config/paths.ts"

const shortest = 8

/** A field whose name ends like that, and its value. Quotes may be missing: a file may be damaged. */
const namedSecret =
  /(?:key|token|secret|password|"access"|"refresh")["']?\s*[:=]\s*(?:"([^"\\]*(?:\\.[^"\\]*)*)|'([^']*)|([^\s"',{}[\]]+))/gi
const passwordInAddress = /:\/\/[^\s/:@"']*:([^\s/@"']+)@/g

/** The keys, tokens and passwords that the application and its gateway know, to recognise them in other texts. */
export async function findSecrets(): Promise<string[]> {
  const texts = [JSON.stringify(process.env), JSON.stringify(await getAllSettings()), ...(await readFiles())]
  const found = texts.flatMap(text => [
    ...Array.from(text.matchAll(namedSecret), match => match[1] ?? match[2] ?? match[3] ?? ""),
    ...Array.from(text.matchAll(passwordInAddress), match => match[1]!),
  ])
  // A password like the user's name stands in every path. Masked there, it would be given away.
  const folders = homedir() + getBrantlixStateDir()
  return [...new Set(found.flatMap(readings))].filter(
    secret => secret.length >= shortest && !folders.includes(secret),
  )
}

async function readFiles(): Promise<string[]> {
  const agents = glob("agents/*/agent/auth-profiles.json", { cwd: getBrantlixStateDir() })
  const profiles = (await Array.fromAsync(agents)).map(path => join(getBrantlixStateDir(), path))
  const paths = [getBrantlixConfigPath(), getPrivateConfigPath(), ...profiles]
  return Promise.all(paths.map(path => readFile(path, "utf8").catch(() => "")))
}

/** What a value may mean: it may be quoted as in JSON or in an address, or lack the quote at its end. */
function readings(value: string): string[] {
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
