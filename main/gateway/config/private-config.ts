import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { deepMerge } from "./deep-merge.ts"
import { readJsonFile, writeJsonFile } from "./json-files.ts"
import { getPrivateConfigPath } from "./paths.ts"
import { splitPrivateConfig } from "./private-keys.ts"
import { quarantineIfCorrupt } from "./quarantine-config.ts"

export async function readPrivateConfig(): Promise<JsonObject> {
  const file = await readJsonFile(getPrivateConfigPath())
  return isPlainObject(file) && isPlainObject(file.config) ? file.config : {}
}

export async function mergePrivateConfig(config: JsonObject): Promise<JsonObject> {
  return deepMerge(config, await readPrivateConfig())
}

/**
 * Moves the application's own keys from the configuration into their own file. Returns whether there were any. With
 * "replace" the file then holds exactly these keys, with "merge" they are merged over its content.
 */
export async function writePrivateConfig(
  config: JsonObject,
  mode: "merge" | "replace" = "merge",
): Promise<boolean> {
  const tree = splitPrivateConfig(config)
  const found = Object.keys(tree).length > 0
  if (mode === "merge" && !found) return false
  await quarantineIfCorrupt(getPrivateConfigPath())
  const value = mode === "merge" ? deepMerge(await readPrivateConfig(), tree) : tree
  await writeJsonFile(getPrivateConfigPath(), { schemaVersion: 1, config: value })
  return found
}
