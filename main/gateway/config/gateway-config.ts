import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { applyEach } from "./apply-each.ts"
import { withConfigLock } from "./config-lock.ts"
import { fileExists, readJsonObject, updateJsonFile } from "./json-files.ts"
import { setAt, valueAt } from "./object-path.ts"
import { ensureDir, getBrantlixConfigDir, getBrantlixConfigPath } from "./paths.ts"
import { mergePrivateConfig, writePrivateConfig } from "./private-config.ts"

/**
 * Reads the configuration, including the application's own keys, or the last good copy if the file is unreadable.
 * Returns {} if there is no file, or neither can be read. Not for changes: see `updateGatewayConfig`.
 */
export async function readGatewayConfig(): Promise<JsonObject> {
  const path = getBrantlixConfigPath()
  try {
    ensureDir(getBrantlixConfigDir())
    return (await fileExists(path)) ? await mergePrivateConfig(await readOrLastGood(path)) : {}
  } catch (error) {
    logger.error("Failed to read Brantlix config", error)
    return {}
  }
}

/** Reads the configuration without the application's own keys. Not for changes: see `updateGatewayConfigRaw`. */
export async function readGatewayConfigRaw(): Promise<JsonObject> {
  return readOrLastGood(getBrantlixConfigPath()).catch(() => ({}))
}

/**
 * Falls back to the last good copy if the file is corrupt: the gateway uses it then, so the page has to show it, too.
 */
async function readOrLastGood(path: string): Promise<JsonObject> {
  try {
    return await readJsonObject(path)
  } catch (error) {
    logger.error("Failed to read Brantlix config", error)
    return readJsonObject(`${path}.last-good`)
  }
}

/** Changes the configuration in place. Returns false to leave the file as it is. */
export type ConfigChange = (config: JsonObject) => unknown

/**
 * Changes the gateway's configuration, including the application's own keys, which are stored in a file of their own.
 * Throws, and writes nothing, if the gateway's file is corrupt.
 */
export function updateGatewayConfig(change: ConfigChange): Promise<void> {
  return update(change, mergePrivateConfig, async config => {
    await writePrivateConfig(config, "replace")
  })
}

/** Like `updateGatewayConfig`, but leaves the application's own keys alone. */
export function updateGatewayConfigRaw(change: ConfigChange): Promise<void> {
  return update(change, async config => config, normalizeCompactionMode)
}

function update(
  change: ConfigChange,
  complete: (config: JsonObject) => Promise<JsonObject>,
  prepare: (config: JsonObject) => Promise<void> | void,
): Promise<void> {
  let isReadyToWrite = false
  return withConfigLock(() =>
    updateJsonFile(getBrantlixConfigPath(), async file => {
      const config = await complete(file)
      if ((await change(config)) === false) return undefined
      isReadyToWrite = true
      // For gateway versions that would otherwise restart to apply a changed configuration.
      await applyEach(config, [allowRestart])
      await prepare(config)
      return config
    }).catch(error => {
      if (isReadyToWrite) logger.error("Failed to write Brantlix config", error)
      throw error
    }),
  )
}

const allowRestart = (config: JsonObject) => setAt(config, "commands.restart", true)

function normalizeCompactionMode(config: JsonObject): void {
  const compaction = valueAt(config, "agents.defaults.compaction")
  if (!isPlainObject(compaction)) return
  const { mode } = compaction
  if (typeof mode === "string" && mode && mode !== "default" && mode !== "safeguard")
    compaction.mode = "default"
}
