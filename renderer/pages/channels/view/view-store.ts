import { create } from "zustand"
import type { ChannelAccountsView, ChannelView } from "../../../../common/channel-accounts.ts"
import { errorMessage } from "../../../core/errors.ts"
import { gatewayInstance } from "../../../core/gateway-state.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { keepEqual } from "../../../core/structural-sharing.ts"
import { type LoadWish, mergeLoads } from "./merge-loads.ts"

interface ChannelsPageView {
  /** Null until the first answer. */
  view: ChannelAccountsView | null
  /** The gateway that told of the connections; none when only the configuration was read. */
  toldBy: string | undefined
  /** Messengers may still be getting connected. */
  settling: boolean
  loading: boolean
  error: string | null
  /** Never fails: what went wrong stands in `error`. */
  load: (wish?: Partial<LoadWish>) => Promise<void>
  /** It was deleted; without an account the whole messenger. */
  remove: (channelType: string, accountId?: string) => void
}

const runningGateway = () => {
  const { status } = useGatewayStore.getState()
  return status.state === "running" ? gatewayInstance(status) : undefined
}

/** What the main process tells of the messengers and their accounts. */
export const useChannelsView = create<ChannelsPageView>()((set, get) => {
  const read = async ({ probe, configOnly }: LoadWish) => {
    const mode = configOnly ? "config" : "runtime"
    const request = `mode=${mode} probe=${Number(probe)}`
    const startedAt = performance.now()
    const toldBy = configOnly ? undefined : runningGateway()
    const before = get().view
    console.info(`[channels-ui] fetch start ${request}`)
    set({ loading: true })
    try {
      const { channels, gatewayHealth } = await hostApi.channels.accounts({ mode, probe })
      // What was deleted meanwhile may still be in this answer.
      if (get().view === before)
        set({
          view: keepEqual<ChannelAccountsView>(before, { channels, gatewayHealth }),
          toldBy,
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
    toldBy: undefined,
    settling: false,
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

/** Nothing is left of a messenger without accounts. */
function withoutAccount(channel: ChannelView, accountId?: string): ChannelView[] {
  const accounts = channel.accounts.filter(one => accountId && one.accountId !== accountId)
  return accounts.length ? [{ ...channel, accounts }] : []
}
