import { create } from "zustand"
import type { ChannelAccountsView, ChannelView } from "../../../../common/channel-accounts.ts"
import { errorMessage } from "../../../core/errors.ts"
import { gatewayInstance } from "../../../core/gateway-state.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { reuseUnchanged } from "../../../core/structural-sharing.ts"
import { type LoadOptions, mergeLoads } from "./merge-loads.ts"

interface ChannelsPageView {
  /** Null until the first response. */
  view: ChannelAccountsView | null
  /**
   * The gateway process and connection that reported the connections. Undefined if no gateway ran, or only the
   * configuration was read.
   */
  reportedBy: string | undefined
  /** Whether `load` is called repeatedly at the moment, since messengers may still be connecting. */
  isPolling: boolean
  loading: boolean
  error: string | null
  /** Never rejects: `error` has the reason. */
  load: (wish?: Partial<LoadOptions>) => Promise<void>
  /** Removes a deleted account from the view, or without `accountId` the whole messenger. */
  remove: (channelType: string, accountId?: string) => void
}

const runningGateway = () => {
  const { status } = useGatewayStore.getState()
  return status.state === "running" ? gatewayInstance(status) : undefined
}

/** The messengers and their accounts, as the main process reports them. */
export const useChannelsView = create<ChannelsPageView>()((set, get) => {
  const read = async ({ probe, configOnly }: LoadOptions) => {
    const mode = configOnly ? "config" : "runtime"
    const request = `mode=${mode} probe=${Number(probe)}`
    const startedAt = performance.now()
    const reportedBy = configOnly ? undefined : runningGateway()
    const before = get().view
    console.info(`[channels-ui] fetch start ${request}`)
    set({ loading: true })
    try {
      const { channels, gatewayHealth } = await hostApi.channels.accounts({ mode, probe })
      // Ignores a response that may still contain what was deleted during the request.
      if (get().view === before)
        set({
          view: reuseUnchanged<ChannelAccountsView>(before, { channels, gatewayHealth }),
          reportedBy,
          error: null,
        })
      const elapsed = Math.round(performance.now() - startedAt)
      const states = channels.map(({ channelType, status }) => `${channelType}:${status}`).join(",")
      console.info(`[channels-ui] fetch ok ${request} elapsedMs=${elapsed} view=${states}`)
    } catch (error) {
      console.warn(`[channels-ui] fetch fail ${request}`, error)
      set({ error: errorMessage(error) || "Failed to load channels" })
    }
    set({ loading: false })
  }

  return {
    view: null,
    reportedBy: undefined,
    isPolling: false,
    loading: false,
    error: null,
    load: mergeLoads(read),
    remove: (channelType, accountId) =>
      set(({ view }) => ({
        view: view && {
          ...view,
          channels: view.channels.flatMap(channel =>
            channel.channelType === channelType ? withoutAccount(channel, accountId) : channel,
          ),
        },
      })),
  }
})

/** Returns the channel without the account, or an empty list if it was the last one. */
function withoutAccount(channel: ChannelView, accountId?: string): ChannelView[] {
  const accounts = channel.accounts.filter(one => accountId && one.accountId !== accountId)
  return accounts.length ? [{ ...channel, accounts }] : []
}
