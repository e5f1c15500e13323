import { join } from "node:path"
import { app } from "#shell"
import type { AppSettings } from "../../../common/app-settings.ts"
import { openSettings } from "./settings-file.ts"

let opened: ReturnType<typeof openSettings> | undefined

/** Opened at the first access: by then, the path of the user-data folder is final. */
function settings() {
  opened ??= openSettings(join(app.getPath("userData"), "settings.json"))
  return opened
}

export async function getSetting<K extends keyof AppSettings>(key: K): Promise<AppSettings[K]> {
  return settings().all()[key]
}

export async function getAllSettings(): Promise<AppSettings> {
  return settings().all()
}

export const takeCorruptSettingsFile = () => settings().takeCorruptFile()

export async function setSetting<K extends keyof AppSettings>(key: K, value: AppSettings[K]): Promise<void> {
  settings().patch({ [key]: value })
}

export async function setSettingsPatch(patch: Partial<AppSettings>): Promise<void> {
  settings().patch(patch)
}

/** Also replaces the gateway token, with the one that was generated at this start. */
export async function resetSettings(): Promise<void> {
  settings().reset()
}
