/** The files in a skill's folder that say where it came from. An unreadable file counts as missing. */

import { readFile, rm, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { JsonObject } from "../../../common/plain-object.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { trimmedText } from "../../core/text-of.ts"
import { logUnreadable } from "./log-unreadable.ts"

const originFile = ".tessro-origin.json"
const olderOriginFile = join(".fennory", "origin.json")
const preinstalledFile = ".tessro-preinstalled.json"

const maxFileBytes = 256_000

export interface Origin {
  provider: string
  slug?: string
  installedVersion?: string
  path: string
}

/** Returns the origin of a skill that was installed from a marketplace. */
export async function readOrigin(folder: string): Promise<Origin | undefined> {
  for (const path of [join(folder, originFile), join(folder, olderOriginFile)]) {
    const origin = await readMetadataFile(path)
    if (!origin) continue
    return {
      provider: trimmedText(origin.provider) ?? "fennory",
      slug: trimmedText(origin.slug),
      installedVersion: trimmedText(origin.installedVersion) ?? trimmedText(origin.version),
      path,
    }
  }
  return undefined
}

export const writeOrigin = (folder: string, origin: JsonObject) => writeMarker(folder, originFile, origin)

/** Reads what a skill's author wrote about it for marketplaces. */
export async function readManifest(folder: string) {
  const path = join(folder, "manifest.json")
  const manifest = await readMetadataFile(path)
  if (!manifest) return undefined
  const { slug, name, version, author } = manifest
  return {
    slug: trimmedText(slug) ?? trimmedText(name),
    version: trimmedText(version),
    author: trimmedText(author),
    path,
  }
}

/** Returns slug and version of a skill that came with the application or with the platform's bundle. */
export async function readPreinstalledMarker(folder: string) {
  const marker = await readMetadataFile(join(folder, preinstalledFile))
  const [slug, version] = [trimmedText(marker?.slug), trimmedText(marker?.version)]
  return slug && version ? { slug, version } : undefined
}

export const writePreinstalledMarker = (folder: string, slug: string, version: string) =>
  writeMarker(folder, preinstalledFile, { source: "tessro-preinstalled", slug, version })

/** Whether the user or an agent wrote the skill, so that it couldn't be restored. */
export async function isOwnSkillFolder(folder: string): Promise<boolean> {
  return !(await readOrigin(folder)) && !(await readPreinstalledMarker(folder))
}

async function writeMarker(folder: string, name: string, mark: JsonObject): Promise<void> {
  // A skill that contains such a file would pass for one from another source.
  for (const other of [originFile, preinstalledFile]) await rm(join(folder, other), { force: true })
  const text = JSON.stringify({ ...mark, installedAt: new Date().toISOString() }, null, 2)
  await writeFile(join(folder, name), `${text}\n`)
}

async function readMetadataFile(path: string): Promise<JsonObject | undefined> {
  try {
    const file = await stat(path)
    // Somebody else's skill can contain a named pipe or a link to /dev/zero, and reading these would never end.
    if (!file.isFile() || file.size > maxFileBytes) throw new Error("it is no file with metadata")
    return parseJsonObject(await readFile(path, "utf8")) ?? logUnreadable(path, new Error("it is damaged"))
  } catch (error) {
    return logUnreadable(path, error)
  }
}
