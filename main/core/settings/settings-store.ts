import { join } from "node:path"
import { app } from "#shell"
import type { AppSettings } from "../../../common/app-settings.ts"
import { openSettings } from "./settings-file.ts"

let opened: ReturnType<typeof openSettings> | undefined

/** Opened with the first question: by then the folder for the user's data is settled. */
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

export const takeDamagedSettingsFile = () => settings().takeDamagedFile()

export async function setSetting<K extends keyof AppSettings>(key: K, value: AppSettings[K]): Promise<void> {
  settings().patch({ [key]: value })
}

export async function setSettingsPatch(patch: Partial<AppSettings>): Promise<void> {
  settings().patch(patch)
}

/** The gateway token becomes the one that this run made, not the one that was stored before. */
export async function resetSettings(): Promise<void> {
  settings().reset()
}
