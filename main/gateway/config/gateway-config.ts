import { logger } from "../../core/logger.ts"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { applyEach } from "./apply-each.ts"
import { withConfigLock } from "./config-lock.ts"
import { fileExists, readJsonObject, updateJsonFile } from "./json-files.ts"
import { setAt, valueAt } from "./object-path.ts"
import { ensureDir, getBrantlixConfigDir, getBrantlixConfigPath } from "./paths.ts"
import { mergePrivateConfig, writePrivateConfig } from "./private-config.ts"

/** The configuration with the application's own keys, for a look: {} when there is none. */
export async function readGatewayConfig(): Promise<JsonObject> {
  const path = getBrantlixConfigPath()
  try {
    ensureDir(getBrantlixConfigDir())
    return (await fileExists(path)) ? await mergePrivateConfig(await readInForce(path)) : {}
  } catch (error) {
    logger.error("Failed to read Brantlix config", error)
    return {}
  }
}

/** The file as it stands, for a look. */
export async function readGatewayConfigRaw(): Promise<JsonObject> {
  return readInForce(getBrantlixConfigPath()).catch(() => ({}))
}

/** While the file is damaged the gateway works with its last good copy, and the page shows that one too. */
async function readInForce(path: string): Promise<JsonObject> {
  try {
    return await readJsonObject(path)
  } catch (error) {
    logger.error("Failed to read Brantlix config", error)
    return readJsonObject(`${path}.last-good`)
  }
}

/** Changes the configuration in place. An answer of false leaves the file as it is. */
export type ConfigChange = (config: JsonObject) => unknown

/**
 * The way to change the gateway's configuration. It carries the application's own keys, which are kept apart from
 * the gateway's file. Fails, and writes nothing, when that file is damaged.
 */
export function updateGatewayConfig(change: ConfigChange): Promise<void> {
  return update(change, mergePrivateConfig, async config => {
    await writePrivateConfig(config, "replace")
  })
}

/** The same for changes that don't concern the application's own keys: it leaves them alone. */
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
      // The gateway takes a changed configuration over without a new start only with this.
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
