/*
 * Applies a partial change to the image settings. Values absent from the payload are taken from
 * the current settings, then the relay is switched if asked for, and the model choice is written
 * last. The new state is read back from the configuration, so the caller sees what was really
 * stored.
 */
import type { ImageGenerationSettings, SaveImageGenerationSettings } from "../../../../common/host/media.ts"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { setAt, valueAt } from "../../../gateway/config/object-path.ts"
import { ensureImageRelayPlugin } from "../../../gateway/plugins/install/installers.ts"
import { imageRelayKey, syncImageGenerationRelay } from "../../../providers/gateway-files/image-relay.ts"
import { providerOf, readTimeout, trimmedOrNull } from "./model-choice.ts"
import { readImageGenerationSettings, withoutProvider } from "./read-settings.ts"

/**
 * Saves the settings. Any save also disables the fallbacks: no other model or provider replaces the chosen one any
 * more.
 */
export async function saveImageGenerationSettings(
  payload: SaveImageGenerationSettings,
): Promise<ImageGenerationSettings> {
  const wanted: SaveImageGenerationSettings = isPlainObject(payload) ? payload : {}
  const { config, openAiRelay } = await readImageGenerationSettings()
  // The name is stored without its provider, because the relay's prefix is added again below.
  const model = withoutProvider(trimmedOrNull(wanted.openAiRelayModel) ?? openAiRelay.model)
  const { openAiRelayEnabled: enabled } = wanted
  // Tests for the key, not the value: a timeout of null or 0 clears the saved one, while an absent
  // key keeps it.
  const { timeoutMs } = "timeoutMs" in wanted ? { timeoutMs: readTimeout(wanted.timeoutMs) } : config
  let { primary } = config
  // Without a boolean the relay and the primary model stay as they are.
  if (typeof enabled === "boolean") {
    // Must come before the model choice is saved: if the relay rejects its settings, the error
    // ends the save here, and the old choice remains.
    await switchRelay(enabled, model, wanted)
    primary = enabled ? `${imageRelayKey}/${model}` : null
  }
  await saveModelChoice(primary, timeoutMs)
  return readImageGenerationSettings()
}

async function switchRelay(
  enabled: boolean,
  model: string,
  { openAiRelayBaseUrl: baseUrl, openAiRelayApiKey: apiKey }: SaveImageGenerationSettings,
): Promise<void> {
  // A URL or key that is no string is left out entirely, so the relay can tell "not given" from an
  // empty text.
  await syncImageGenerationRelay({
    enabled,
    ...(typeof baseUrl === "string" && { baseUrl }),
    ...(typeof apiKey === "string" && { apiKey }),
    imageModelIds: [model],
  })
  if (!enabled) return
  const plugin = ensureImageRelayPlugin()
  // A plugin that isn't installed causes just a warning, and the settings are saved nevertheless.
  if (!plugin.installed) logger.warn(`[plugin] ${plugin.warning}`)
}

async function saveModelChoice(primary: string | null, timeoutMs: number | null): Promise<void> {
  if (primary && !providerOf(primary)) throw new Error('primary must be in "provider/model" format')
  await updateGatewayConfig(config => {
    // Also makes sure that "agents.defaults" exists, which the delete below relies on.
    setAt(config, "agents.defaults.mediaGenerationAutoProviderFallback", false)
    // Built anew without the fallbacks, so saved ones disappear. With neither a model nor a
    // timeout the whole entry is removed instead of leaving an empty object.
    const choice = { ...(primary && { primary }), ...(timeoutMs && { timeoutMs }) }
    if (Object.keys(choice).length) setAt(config, "agents.defaults.imageGenerationModel", choice)
    else delete (valueAt(config, "agents.defaults") as Record<string, unknown>).imageGenerationModel
  })
}
