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
  /** Seconds, while an update is about to install itself. */
  autoInstallCountdown: number | null
  init: () => Promise<void>
  checkForUpdates: () => Promise<void>
  downloadUpdate: () => Promise<void>
  installUpdate: () => Promise<void>
  cancelAutoInstall: () => Promise<void>
  setChannel: (channel: string) => Promise<void>
  setAutoDownload: (enable: boolean) => Promise<void>
  clearError: () => void
}

const firstCheckAfter = 10_000
const longestCheck = 30_000

/** How far an update is, as the main process tells. It decides; the page asks and shows. */
export const useUpdatesStore = create<UpdatesStore>()((set, get) => {
  let initializing: Promise<void> | null = null

  /** What a check could not do that nobody has asked for is nothing to show. */
  let hidesErrors = false

  const fail = (error: string | null) =>
    set(hidesErrors ? { status: "idle", error: null } : { status: "error", error })
  const apply = ({ status, info, progress, error }: UpdateStatus) => {
    set({ updateInfo: info || null, progress: progress || null })
    if (status === "error") fail(error || null)
    else set({ status, error: error || null })
  }

  /** For what the user does not wait for. */
  const quietly = async (what: string, request: () => Promise<unknown>) => {
    try {
      await request()
    } catch (error) {
      console.error(`Failed to ${what}:`, error)
    }
  }

  const initialize = async () => {
    await quietly("get version", async () => set({ currentVersion: await hostApi.updates.version() }))
    hostEvents.onUpdateStatusChanged(apply)
    hostEvents.onUpdateAutoInstallCountdown(({ seconds, cancelled }) =>
      set({ autoInstallCountdown: cancelled ? null : seconds }),
    )
    // A failure from before this page was there.
    hidesErrors = true
    await quietly("get update status", async () => apply(await hostApi.updates.status()))
    hostApi.updates.setAutoDownload(false).catch(() => {})
    hidesErrors = false
    set({ isInitialized: true })
    setTimeout(() => {
      // Otherwise the user has asked already: the answer, the error or the offer must not go without a word.
      const isFree = ["idle", "not-available"].includes(get().status)
      if (useSettingsStore.getState().autoCheckUpdate && isFree) checkUnasked()
    }, firstCheckAfter)
  }

  const checkUnasked = async () => {
    hidesErrors = true
    await get().checkForUpdates()
    hidesErrors = false
  }

  /** How it goes on comes as events; only a refusal comes as the answer. */
  const begin = async (request: () => Promise<{ success: boolean; error?: string }>, fallback: string) => {
    const answer = await request().catch(error => ({ success: false, error: String(error) }))
    if (answer?.success === true) return
    const error = answer?.error || fallback
    // What is still offered can be tried again.
    if (get().status !== "available") fail(error)
    // It was asked for on any page, and only the settings show how it stands.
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
        timer = setTimeout(() => reject(new Error("Update check timed out")), longestCheck)
      })
      try {
        const answer = await Promise.race([hostApi.updates.check(), timeout])
        if (answer?.status) apply(answer.status)
        else if (answer?.success !== true) fail("Failed to check for updates")
      } catch (error) {
        fail(String(error))
      } finally {
        clearTimeout(timer)
      }
      if (["checking", "idle"].includes(get().status)) {
        fail("Update check completed without a result. This usually means the app is running in dev mode.")
      }
    },
    async downloadUpdate() {
      set({ status: "downloading", error: null })
      await begin(hostApi.updates.download, "Failed to download update")
    },
    installUpdate: () => begin(hostApi.updates.install, "Failed to install update"),
    cancelAutoInstall: () => quietly("cancel auto-install", hostApi.updates.cancelAutoInstall),
    setChannel: channel => quietly("set update channel", () => hostApi.updates.setChannel(channel)),
    async setAutoDownload(enable) {
      if (enable) {
        console.info("[Update] Auto-download preference ignored; update prompts are shown instead.")
      }
      await quietly("set auto-download", () => hostApi.updates.setAutoDownload(false))
    },
    clearError: () => set({ error: null, status: "idle" }),
  }
})
