import i18next from "i18next"
import { toast } from "sonner"
import { create } from "zustand"
import { errorMessage } from "../../core/errors.ts"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { requireSuccess } from "../../core/stores/require-success.ts"
import { describeOutcome, dreamsMaintenanceMethods, type MaintenanceAction } from "./maintenance.ts"
import type { MemoryStatus } from "./memory-status.ts"
import type { DreamDiary } from "./parse-diary.ts"
import { describeLoadFailure, requestMemory } from "./request-memory.ts"
import { switchDreams } from "./switch-dreams.ts"

type Work = MaintenanceAction | "switch"

interface DreamsStore {
  status: MemoryStatus | null
  diary: DreamDiary | null
  loading: boolean
  /** The change in progress. There is one at a time. */
  work: Work | null
  isOpening: boolean
  error: string | null
  /** The success message of the last change. */
  message: string | null
  /** Returns the pending load if there is one, unless `anew` says that its response may be outdated. */
  load: (options?: { anew: boolean }) => Promise<void>
  maintain: (action: MaintenanceAction) => Promise<void>
  setEnabled: (enabled: boolean) => Promise<void>
  /** Opens the gateway's own page about the dreams in the user's browser. */
  openFullView: () => Promise<void>
}

/** The default agent's memory and its diary. No action rejects: `error` has the reason. */
export const useDreamsStore = create<DreamsStore>()((set, get) => {
  let pendingLoad: Promise<void> | null = null

  const load: DreamsStore["load"] = ({ anew } = { anew: false }) => {
    if (!isGatewayReady(useGatewayStore.getState().status)) {
      // Ignores a pending response: it is from a gateway that is gone.
      pendingLoad = null
      set({ loading: false, error: null })
      return Promise.resolve()
    }
    if (pendingLoad && !anew) return pendingLoad
    set({ loading: true, error: null })
    const request = requestMemory()
      .catch(error => ({ error: describeLoadFailure(error) }))
      .then(memory => {
        if (pendingLoad !== request) return
        pendingLoad = null
        set({ ...memory, loading: false })
      })
    pendingLoad = request
    return request
  }

  const fail = (error: unknown) => {
    set({ error: errorMessage(error) })
    toast.error(errorMessage(error))
  }

  const change = async (work: Work, request: () => Promise<string>) => {
    if (get().work) return
    set({ work, error: null, message: null })
    try {
      const message = await request()
      set({ message })
      const clear = () => get().message === message && set({ message: null })
      toast.success(message, { onAutoClose: clear, onDismiss: clear })
      await load({ anew: true })
    } catch (error) {
      fail(error)
    }
    set({ work: null })
  }

  return {
    status: null,
    diary: null,
    loading: true,
    work: null,
    isOpening: false,
    error: null,
    message: null,

    load,
    maintain: action =>
      change(action, async () => {
        const method = dreamsMaintenanceMethods[action]
        return describeOutcome(action, await useGatewayStore.getState().rpc(method, {}, 120_000))
      }),
    setEnabled: enabled =>
      change("switch", async () => {
        await switchDreams(enabled)
        set(({ status }) => ({ status: { ...status, enabled } }))
        return i18next.t(`dreams:actions.${enabled ? "enable" : "disable"}Success`)
      }),
    openFullView: async () => {
      set({ isOpening: true, error: null })
      try {
        const response = await hostApi.gateway.controlUi("dreams")
        const { url } = requireSuccess(response, i18next.t("dreams:errors.openFullUi"))
        await window.desktopBridge?.openExternal(url)
      } catch (error) {
        fail(error)
      }
      set({ isOpening: false })
    },
  }
})
