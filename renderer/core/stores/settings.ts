import i18next from "i18next"
import { toast } from "sonner"
import { create } from "zustand"
import { persist } from "zustand/middleware"
import type { AppSettings, Theme } from "../../../common/app-settings.ts"
import { defaultWorkspacePath, type SharedSettings } from "../../../common/shared-settings.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"
import { deepEqual } from "../deep-equal.ts"
import { hostApi } from "../host/host-api.ts"
import { translateMessage } from "../translate-message.ts"
import { normalizeWorkspaceSettings, type WorkspaceSettings, withoutWorkspace } from "../workspace.ts"
import {
  clampSidebarWidth,
  defaultRendererSettings,
  parseSettings,
  pickSettings,
  type RendererSettings,
} from "./settings-fields.ts"

interface SettingsStore extends RendererSettings {
  init: () => Promise<void>
  setTheme: (theme: Theme) => void
  setLanguage: (language: string) => void
  setLaunchAtStartup: (value: boolean) => void
  setTelemetryEnabled: (value: boolean) => void
  setChatRuntime: (value: AppSettings["chatRuntime"]) => void
  setGatewayAutoStart: (value: boolean) => void
  setProxyEnabled: (value: boolean) => void
  setProxyServer: (value: string) => void
  setProxyHttpServer: (value: string) => void
  setProxyHttpsServer: (value: string) => void
  setProxyAllServer: (value: string) => void
  setProxyBypassRules: (value: string) => void
  setAutoCheckUpdate: (value: boolean) => void
  /** Only stores the choice: nothing depends on it, since the user is always asked before a download. */
  setAutoDownloadUpdate: (value: boolean) => void
  setSidebarCollapsed: (value: boolean) => void
  setSidebarWidth: (value: number) => void
  setDevModeUnlocked: (value: boolean) => void
  setChatWorkspacePath: (path: string) => void
  /** Rejects if the main process can't store the change. */
  removeWorkspace: (path: string) => Promise<void>
  markSetupComplete: () => void

  // For extensions. No page uses these. The first three only store the value: see `AppSettings`.
  setStartMinimized: (value: boolean) => void
  setUpdateChannel: (value: string) => void
  setGatewayPort: (value: number) => void
  /**
   * Resets all settings of the page, but only the workspaces and the chat runtime in the settings file, from which
   * `init` restores the others. To reset the whole file as well, call `hostApi.settings.reset`.
   */
  resetSettings: () => void
}

const storageKey = "tessro-settings"

/**
 * The page changes these only in `localStorage`. The settings file has the same keys, but never their new values, so
 * `init` prefers those in `localStorage`.
 */
const pageFields = ["sidebarCollapsed", "startMinimized", "updateChannel"] as const

/** Adds those that the settings file doesn't have: `sidebarWidth` and `setupComplete`. */
type PageSetting = (typeof pageFields)[number] | Exclude<keyof RendererSettings, keyof SharedSettings>
type ProxySetting = Extract<keyof SharedSettings, `proxy${string}`>

/**
 * The page's copy of the settings; the original is the settings file of the main process. `localStorage` holds the copy
 * as well, so that it is available from the first frame. `init` then updates it from the file.
 */
export const useSettingsStore = create<SettingsStore>()(
  persist(
    (set, get) => {
      const change = <K extends keyof RendererSettings>(key: K, value: RendererSettings[K]) =>
        set({ [key]: value } as Pick<RendererSettings, K>)

      /** For settings that are stored in the settings file. */
      const storeInFile =
        <K extends keyof SharedSettings>(key: K) =>
        (value: RendererSettings[K]) => {
          change(key, value)
          writeToFile({ [key]: value })
        }
      /** For settings that are stored in `localStorage` alone. */
      const storeInPage =
        <K extends PageSetting>(key: K) =>
        (value: RendererSettings[K]) =>
          change(key, value)
      /** For the proxy settings: their form stores them in the settings file before it calls the setter. */
      const applyStored =
        <K extends ProxySetting>(key: K) =>
        (value: RendererSettings[K]) =>
          change(key, value)

      return {
        ...defaultRendererSettings,

        init: async () => {
          const stored = fieldsStoredInPage()
          try {
            const { damagedFile, ...host } = await hostApi.settings.getAll()
            if (damagedFile) warnOfCorruptFile(damagedFile)
            const workspaces = normalizeWorkspaceSettings(
              host.chatWorkspacePath,
              host.recentWorkspacePaths,
              host.workspaceLabels,
            )
            const fields = parseSettings({ ...host, ...workspaces })
            for (const key of pageFields) if (stored.has(key)) delete fields[key]
            set(fields)
            writeToFile(changedFields(host, workspaces))
          } catch {
            // Without the main process, the page's copy applies.
          }
        },

        setTheme: storeInFile("theme"),
        setLanguage: language => storeInFile("language")(resolveUiLanguage(language)),
        setLaunchAtStartup: storeInFile("launchAtStartup"),
        setTelemetryEnabled: storeInFile("telemetryEnabled"),
        setChatRuntime: storeInFile("chatRuntime"),
        setGatewayAutoStart: storeInFile("gatewayAutoStart"),
        setGatewayPort: storeInFile("gatewayPort"),
        setAutoCheckUpdate: storeInFile("autoCheckUpdate"),
        setAutoDownloadUpdate: storeInFile("autoDownloadUpdate"),
        setDevModeUnlocked: storeInFile("devModeUnlocked"),

        setStartMinimized: storeInPage("startMinimized"),
        setUpdateChannel: storeInPage("updateChannel"),
        setSidebarCollapsed: storeInPage("sidebarCollapsed"),
        setSidebarWidth: width => storeInPage("sidebarWidth")(clampSidebarWidth(width)),
        markSetupComplete: () => storeInPage("setupComplete")(true),

        setProxyEnabled: applyStored("proxyEnabled"),
        setProxyServer: applyStored("proxyServer"),
        setProxyHttpServer: applyStored("proxyHttpServer"),
        setProxyHttpsServer: applyStored("proxyHttpsServer"),
        setProxyAllServer: applyStored("proxyAllServer"),
        setProxyBypassRules: applyStored("proxyBypassRules"),

        setChatWorkspacePath: path => {
          const before = get()
          const after = normalizeWorkspaceSettings(path, before.recentWorkspacePaths, before.workspaceLabels)
          const { workspaceLabels, ...paths } = after
          set(after)
          writeToFile(paths)
          if (!deepEqual(workspaceLabels, before.workspaceLabels)) writeToFile({ workspaceLabels })
        },
        removeWorkspace: async path => {
          const patch = withoutWorkspace(get(), path)
          if (!patch) return
          set(patch)
          await hostApi.settings.setMany(patch)
        },

        resetSettings: () => {
          set(defaultRendererSettings)
          writeToFile({
            chatWorkspacePath: defaultWorkspacePath,
            recentWorkspacePaths: [defaultWorkspacePath],
            workspaceLabels: {},
            chatRuntime: "acp",
          })
        },
      }
    },
    {
      name: storageKey,
      version: 0,
      partialize: state => withoutProxyServers(pickSettings(state)) as RendererSettings,
      merge: (stored, state) => ({ ...state, ...parseSettings(stored) }),
    },
  ),
)

/** Removes the URLs of the proxies, which can contain passwords, so that only the main process stores them. */
function withoutProxyServers(fields: Partial<RendererSettings>): Partial<RendererSettings> {
  const { proxyServer, proxyHttpServer, proxyHttpsServer, proxyAllServer, ...others } = fields
  return others
}

function fieldsStoredInPage(): Set<string> {
  try {
    return new Set(Object.keys(JSON.parse(localStorage.getItem(storageKey) ?? "{}").state ?? {}))
  } catch {
    return new Set()
  }
}

/** Writes each setting on its own. One that can't be stored applies until `init` reads the old value from the file. */
function writeToFile(settings: Partial<AppSettings>): void {
  for (const [key, value] of Object.entries(settings)) {
    hostApi.settings.set(key as keyof AppSettings, value).catch(showNotSaved)
  }
}

const warnOfCorruptFile = (path: string) =>
  toast.warning(i18next.t("settings:wasDamaged", { path }), { duration: Number.POSITIVE_INFINITY })

const showNotSaved = ({ message }: Error) =>
  toast.error(i18next.t("settings:notSaved", { error: translateMessage(message) }), {
    id: "settings-not-saved",
  })

function changedFields(host: AppSettings, normal: WorkspaceSettings): Partial<WorkspaceSettings> {
  const keys = Object.keys(normal) as (keyof WorkspaceSettings)[]
  return Object.fromEntries(
    keys.filter(key => !deepEqual(host[key], normal[key])).map(key => [key, normal[key]]),
  )
}
