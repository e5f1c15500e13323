import type { AppSettings } from "../../../common/app-settings.ts"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import {
  getAllSettings,
  getSetting,
  resetSettings,
  setSettingsPatch,
  takeCorruptSettingsFile,
} from "../../core/settings/settings-store.ts"
import type { Parts } from "../../feature.ts"
import { normaliseProxyPatch, touchesProxy } from "../../network/proxy-settings.ts"

export function createSettingsHostService(parts: Parts): HostService<"settings"> {
  async function change(patch: Partial<AppSettings>): Promise<AppSettings> {
    await setSettingsPatch(patch)
    const settings = await getAllSettings()
    await notifyFeatures(patch, settings)
    return settings
  }

  /** Notifies all features of a change, even if one of them fails. Rejects with the first error. */
  async function notifyFeatures(changed: Partial<AppSettings>, settings: AppSettings) {
    const notifications = parts.features.map(async feature =>
      feature.settingsChanged?.(changed, settings, parts),
    )
    const failure = (await Promise.allSettled(notifications)).find(result => result.status === "rejected")
    if (failure) throw failure.reason
  }

  return {
    getAll: async () => Object.assign(await getAllSettings(), { damagedFile: takeCorruptSettingsFile() }),

    async get(payload) {
      return getSetting(await requireSettingsKey(payload?.key))
    },

    async set(payload) {
      await change({ [await requireSettingsKey(payload?.key)]: payload.value })
      return { success: true }
    },

    async setMany(payload) {
      const patch = await requireSettingsPatch(payload?.patch)
      return {
        success: true,
        settings: await change(touchesProxy(patch) ? normaliseProxyPatch(patch) : patch),
      }
    },

    async reset() {
      await resetSettings()
      const settings = await getAllSettings()
      await notifyFeatures(settings, settings)
      return { success: true, settings }
    },
  }
}

async function requireSettingsKey(key: unknown): Promise<keyof AppSettings> {
  if (typeof key === "string" && Object.hasOwn(await getAllSettings(), key)) return key as keyof AppSettings
  throw new Error("Invalid settings key")
}

async function requireSettingsPatch(patch: unknown): Promise<Partial<AppSettings>> {
  if (!isPlainObject(patch)) throw new Error("Invalid settings patch")
  for (const key of Object.keys(patch)) await requireSettingsKey(key)
  return { ...patch }
}
