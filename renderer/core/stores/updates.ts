import { toast } from "sonner"
import { create } from "zustand"
import type { UpdateInfo, UpdateProgress, UpdateStatus } from "../../../common/update-status.ts"
import { hostApi } from "../host/host-api.ts"
import { hostEvents } from "../host/host-events.ts"
import { useSettingsStore } from "./settings.ts"

interface UpdatesStore {
  status: UpdateStatus["status"]
  currentVersion: string
  updateInfo: UpdateInfo | null
  progress: UpdateProgress | null
  error: string | null
  isInitialized: boolean
  /** Seconds until an update installs itself, or null. */
  autoInstallCountdown: number | null
  init: () => Promise<void>
  checkForUpdates: () => Promise<void>
  downloadUpdate: () => Promise<void>
  installUpdate: () => Promise<void>
  cancelAutoInstall: () => Promise<void>
  setAutoDownload: (enable: boolean) => Promise<void>
  clearError: () => void
  /** For extensions. No page uses it. */
  setChannel: (channel: string) => Promise<void>
}

const firstCheckDelayMs = 10_000
const checkTimeoutMs = 30_000

/** The state of an update, as the main process reports it. The page only sends requests to change it. */
export const useUpdatesStore = create<UpdatesStore>()((set, get) => {
  let initializing: Promise<void> | null = null

  /** Set during requests that the user hasn't started, whose errors aren't shown. */
  let hidesErrors = false

  const showError = (error: string | null) =>
    set(hidesErrors ? { status: "idle", error: null } : { status: "error", error })
  const apply = ({ status, info, progress, error }: UpdateStatus) => {
    set({ updateInfo: info || null, progress: progress || null })
    if (status === "error") showError(error || null)
    else set({ status, error: error || null })
  }

  /** Sends a request that the user doesn't wait for, and only logs its error. */
  const logErrors = async (what: string, request: () => Promise<unknown>) => {
    try {
      await request()
    } catch (error) {
      console.error(`Failed to ${what}:`, error)
    }
  }

  const initialize = async () => {
    await logErrors("get version", async () => set({ currentVersion: await hostApi.updates.version() }))
    hostEvents.onUpdateStatusChanged(apply)
    hostEvents.onUpdateAutoInstallCountdown(({ seconds, cancelled }) =>
      set({ autoInstallCountdown: cancelled ? null : seconds }),
    )
    // The status can contain an error from before this page was loaded.
    hidesErrors = true
    await logErrors("get update status", async () => apply(await hostApi.updates.status()))
    hostApi.updates.setAutoDownload(false).catch(() => {})
    hidesErrors = false
    set({ isInitialized: true })
    setTimeout(() => {
      // Any other status comes from a check that the user has started, whose result or error must be shown.
      const isFree = ["idle", "not-available"].includes(get().status)
      if (useSettingsStore.getState().autoCheckUpdate && isFree) checkSilently()
    }, firstCheckDelayMs)
  }

  const checkSilently = async () => {
    hidesErrors = true
    await get().checkForUpdates()
    hidesErrors = false
  }

  /** Starts a step. Its progress arrives as events, and only an error as the response. */
  const startStep = async (
    request: () => Promise<{ success: boolean; error?: string }>,
    fallback: string,
  ) => {
    const response = await request().catch(error => ({ success: false, error: String(error) }))
    if (response?.success === true) return
    const error = response?.error || fallback
    // An update that is still available can be tried again.
    if (get().status !== "available") showError(error)
    // The user can start this from any page, but only the settings show its state.
    toast.error(error)
  }

  return {
    status: "idle",
    currentVersion: "0.0.0",
    updateInfo: null,
    progress: null,
    error: null,
    isInitialized: false,
    autoInstallCountdown: null,

    init() {
      initializing ??= initialize()
      return initializing
    },
    async checkForUpdates() {
      set({ status: "checking", error: null })
      let timer: ReturnType<typeof setTimeout> | undefined
      const timeout = new Promise<never>((_resolve, reject) => {
        timer = setTimeout(() => reject(new Error("Update check timed out")), checkTimeoutMs)
      })
      try {
        const response = await Promise.race([hostApi.updates.check(), timeout])
        if (response?.status) apply(response.status)
        else if (response?.success !== true) showError("Failed to check for updates")
      } catch (error) {
        showError(String(error))
      } finally {
        clearTimeout(timer)
      }
      if (["checking", "idle"].includes(get().status)) {
        showError(
          "Update check completed without a result. This usually means the app is running in dev mode.",
        )
      }
    },
    async downloadUpdate() {
      set({ status: "downloading", error: null })
      await startStep(hostApi.updates.download, "Failed to download update")
    },
    installUpdate: () => startStep(hostApi.updates.install, "Failed to install update"),
    cancelAutoInstall: () => logErrors("cancel auto-install", hostApi.updates.cancelAutoInstall),
    setChannel: channel => logErrors("set update channel", () => hostApi.updates.setChannel(channel)),
    async setAutoDownload(enable) {
      if (enable) {
        console.info("[Update] Auto-download preference ignored; update prompts are shown instead.")
      }
      await logErrors("set auto-download", () => hostApi.updates.setAutoDownload(false))
    },
    clearError: () => set({ error: null, status: "idle" }),
  }
})
