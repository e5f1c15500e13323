import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { parseObject } from "../../config/parse-json.ts"
import { trimmedText } from "../../config/read-fields.ts"
import { statePath } from "../../core/paths.ts"

export type PluginFolder = {
  id: string
  folder: string
  version?: string
  /** The entry file. */
  main: string
}

const manifest = "brantlix.plugin.json"

/** Returns the folders of the plug-ins that lie where the application installs them. */
export function installedPluginFolders(): string[] {
  const parent = statePath("extensions")
  if (!existsSync(parent)) return []
  const folders = readdirSync(parent).map(name => join(parent, name))
  return folders.filter(folder => existsSync(join(folder, manifest)))
}

export function readPluginFolder(folder: string): PluginFolder {
  const read = (name: string) => parseObject(readFileSync(join(folder, name), "utf8"))
  const id = trimmedText(read(manifest).id)
  if (!id) throw new Error(`${manifest} names no id`)
  const { version, main } = read("package.json")
  return { id, folder, version: trimmedText(version), main: trimmedText(main) ?? "index.js" }
}
