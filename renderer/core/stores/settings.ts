import i18next from "i18next"
import { toast } from "sonner"
import { create } from "zustand"
import { persist } from "zustand/middleware"
import type { AppSettings, Theme } from "../../../common/app-settings.ts"
import { defaultWorkspacePath } from "../../../common/shared-settings.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"
import { hostApi } from "../host/host-api.ts"
import { messageText } from "../translate-message.ts"
import { normalizeWorkspaceSettings, type WorkspaceSettings, withoutWorkspace } from "../workspace.ts"
import {
  clampSidebarWidth,
  defaultRendererSettings,
  ownFields,
  type RendererSettings,
  readFields,
} from "./settings-fields.ts"

interface SettingsStore extends RendererSettings {
  init: () => Promise<void>
  setTheme: (theme: Theme) => void
  setLanguage: (language: string) => void
  setStartMinimized: (value: boolean) => void
  setLaunchAtStartup: (value: boolean) => void
  setTelemetryEnabled: (value: boolean) => void
  setChatRuntime: (value: AppSettings["chatRuntime"]) => void
  setGatewayAutoStart: (value: boolean) => void
  setGatewayPort: (value: number) => void
  setProxyEnabled: (value: boolean) => void
  setProxyServer: (value: string) => void
  setProxyHttpServer: (value: string) => void
  setProxyHttpsServer: (value: string) => void
  setProxyAllServer: (value: string) => void
  setProxyBypassRules: (value: string) => void
  setUpdateChannel: (value: string) => void
  setAutoCheckUpdate: (value: boolean) => void
  setAutoDownloadUpdate: (value: boolean) => void
  setSidebarCollapsed: (value: boolean) => void
  setSidebarWidth: (value: number) => void
  setDevModeUnlocked: (value: boolean) => void
  setChatWorkspacePath: (path: string) => void
  /** Fails when the main process could not save it. */
  removeWorkspace: (path: string) => Promise<void>
  markSetupComplete: () => void
  resetSettings: () => void
}

const storageKey = "tessro-settings"

/** The page's own copy of the settings: there from the first frame, brought up to date by `init`. */
export const useSettingsStore = create<SettingsStore>()(
  persist(
    (set, get) => {
      /** Changes only the page: the next start brings back what the main process has, unless `localFields` names it. */
      const keep =
        <K extends keyof RendererSettings>(key: K) =>
        (value: RendererSettings[K]) =>
          set({ [key]: value } as Pick<RendererSettings, K>)
      /** Has the main process save it too. */
      const share =
        <K extends keyof RendererSettings & keyof AppSettings>(key: K) =>
        (value: RendererSettings[K]) => {
          keep(key)(value)
          tellHost({ [key]: value })
        }

      return {
        ...defaultRendererSettings,

        init: async () => {
          const remembered = rememberedFields()
          try {
            const { damagedFile, ...host } = await hostApi.settings.getAll()
            if (damagedFile) sayDamaged(damagedFile)
            const workspaces = normalizeWorkspaceSettings(
              host.chatWorkspacePath,
              host.recentWorkspacePaths,
              host.workspaceLabels,
            )
            const fields = readFields({ ...host, ...workspaces })
            for (const key of localFields) if (remembered.has(key)) delete fields[key]
            set(fields)
            tellHost(changedFields(host, workspaces))
          } catch {
            // Without the host, what the page remembers stands.
          }
        },

        setTheme: share("theme"),
        setLanguage: language => share("language")(resolveUiLanguage(language)),
        setStartMinimized: keep("startMinimized"),
        setLaunchAtStartup: share("launchAtStartup"),
        setTelemetryEnabled: share("telemetryEnabled"),
        setChatRuntime: share("chatRuntime"),
        setGatewayAutoStart: share("gatewayAutoStart"),
        setGatewayPort: share("gatewayPort"),
        setProxyEnabled: keep("proxyEnabled"),
        setProxyServer: keep("proxyServer"),
        setProxyHttpServer: keep("proxyHttpServer"),
        setProxyHttpsServer: keep("proxyHttpsServer"),
        setProxyAllServer: keep("proxyAllServer"),
        setProxyBypassRules: keep("proxyBypassRules"),
        setUpdateChannel: keep("updateChannel"),
        setAutoCheckUpdate: share("autoCheckUpdate"),
        setAutoDownloadUpdate: share("autoDownloadUpdate"),
        setSidebarCollapsed: keep("sidebarCollapsed"),
        setSidebarWidth: width => set({ sidebarWidth: clampSidebarWidth(width) }),
        setDevModeUnlocked: share("devModeUnlocked"),

        setChatWorkspacePath: path => {
          const before = get()
          const after = normalizeWorkspaceSettings(path, before.recentWorkspacePaths, before.workspaceLabels)
          const { workspaceLabels, ...paths } = after
          set(after)
          tellHost(paths)
          if (!sameValue(workspaceLabels, before.workspaceLabels)) tellHost({ workspaceLabels })
        },
        removeWorkspace: async path => {
          const patch = withoutWorkspace(get(), path)
          if (!patch) return
          set(patch)
          await hostApi.settings.setMany(patch)
        },

        markSetupComplete: () => set({ setupComplete: true }),
        resetSettings: () => {
          set(defaultRendererSettings)
          tellHost({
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
      partialize: state => withoutProxies(ownFields(state)) as RendererSettings,
      merge: (stored, state) => ({ ...state, ...readFields(stored) }),
    },
  ),
)

/** Their addresses may hold passwords. The main process has them. */
function withoutProxies(fields: Partial<RendererSettings>): Partial<RendererSettings> {
  const { proxyServer, proxyHttpServer, proxyHttpsServer, proxyAllServer, ...others } = fields
  return others
}

/** The main process never hears of changes to these, so what the page remembers of them counts. */
const localFields = ["sidebarCollapsed", "startMinimized", "updateChannel"] as const

function rememberedFields(): Set<string> {
  try {
    return new Set(Object.keys(JSON.parse(localStorage.getItem(storageKey) ?? "{}").state ?? {}))
  } catch {
    return new Set()
  }
}

/** One write for each key. What could not be saved holds until the next `init` brings back what the main process has. */
function tellHost(settings: Partial<AppSettings>): void {
  for (const [key, value] of Object.entries(settings)) {
    hostApi.settings.set(key as keyof AppSettings, value).catch(sayNotSaved)
  }
}

const sayDamaged = (path: string) =>
  toast.warning(i18next.t("settings:wasDamaged", { path }), { duration: Number.POSITIVE_INFINITY })

const sayNotSaved = ({ message }: Error) =>
  toast.error(i18next.t("settings:notSaved", { error: messageText(message) }), { id: "settings-not-saved" })

function changedFields(host: AppSettings, normal: WorkspaceSettings): Partial<WorkspaceSettings> {
  const keys = Object.keys(normal) as (keyof WorkspaceSettings)[]
  return Object.fromEntries(
    keys.filter(key => !sameValue(host[key], normal[key])).map(key => [key, normal[key]]),
  )
}

/** Equal lists or maps of texts; the order counts in lists alone. */
function sameValue(a: unknown, b: unknown): boolean {
  const text = (value: unknown) =>
    JSON.stringify(
      typeof value === "object" && value !== null && !Array.isArray(value)
        ? Object.entries(value).sort()
        : value,
    )
  return text(a) === text(b)
}
