import { create } from "zustand"
import { toGatewayChannelId } from "../../../../common/channel-types.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { splitChannelKey } from "../channel-key.ts"
import { type ChannelEntry, type ChannelsSnapshot, readChannels } from "./read-channels.ts"
import { createWatchdog } from "./watchdog.ts"

interface ChannelsStore {
  channels: ChannelEntry[]
  loading: boolean
  error: string | null
  /** Never rejects: if the request fails, the list becomes empty. */
  fetchChannels: () => Promise<void>
  connectChannel: (key: string) => Promise<void>
  updateChannel: (id: string, changes: Partial<ChannelEntry>) => void
  scheduleAutoReconnect: (id: string) => void
  clearAutoReconnect: (id: string) => void

  // For extensions. No page uses these.
  /** If the gateway doesn't add the channel, it is added only here. */
  addChannel: (input: Pick<ChannelEntry, "type" | "name">) => Promise<ChannelEntry>
  deleteChannel: (key: string) => Promise<void>
  disconnectChannel: (key: string) => Promise<void>
  requestQrCode: (channelType: string) => Promise<unknown>
  setChannels: (channels: ChannelEntry[]) => void
  clearError: () => void
}

const rpc = <T>(method: string, params: object) => useGatewayStore.getState().rpc<T>(method, params)

/** Returns the id by which the gateway addresses one account, such as "telegram-sales". */
function gatewayAccount(key: string): { channelId: string } {
  const { channelType, accountId } = splitChannelKey(key)
  const id = toGatewayChannelId(channelType)
  return { channelId: accountId ? `${id}-${accountId}` : id }
}

/** The messengers as the gateway reports them, to reconnect lost ones. The channels page shows `useChannelsView`. */
export const useChannelsStore = create<ChannelsStore>()((set, get) => {
  const watchdog = createWatchdog({
    isLost: id => {
      const status = get().channels.find(channel => channel.id === id)?.status
      return status === "disconnected" || status === "error"
    },
    connect: id => get().connectChannel(id),
  })
  const attempt = async (logMessage: string, work: Promise<unknown>) => {
    await work.catch(error => console.error(logMessage, error))
  }

  return {
    channels: [],
    loading: false,
    error: null,

    fetchChannels: async () => {
      set({ loading: true, error: null })
      const snapshot = await rpc<ChannelsSnapshot>("channels.status", { probe: false }).catch(() => null)
      set({ channels: snapshot ? readChannels(snapshot) : [], loading: false })
    },
    addChannel: async input => {
      const added = await rpc<ChannelEntry | null>("channels.add", input).catch(() => null)
      const { type, name } = input
      const channel = added ?? { id: `local-${Date.now()}`, type, name, status: "disconnected" }
      set(({ channels }) => ({ channels: [...channels, channel] }))
      return channel
    },
    deleteChannel: async key => {
      const { channelType } = splitChannelKey(key)
      await attempt("Failed to delete channel config:", hostApi.channels.deleteConfig(channelType))
      const channelId = toGatewayChannelId(channelType)
      await attempt("Failed to delete channel from gateway:", rpc("channels.delete", { channelId }))
      set(({ channels }) => ({ channels: channels.filter(({ id }) => id !== key) }))
    },
    connectChannel: async key => {
      const { updateChannel } = get()
      updateChannel(key, { status: "connecting", error: undefined })
      try {
        await rpc("channels.connect", gatewayAccount(key))
        updateChannel(key, { status: "connected" })
      } catch (error) {
        updateChannel(key, { status: "error", error: String(error) })
      }
    },
    disconnectChannel: async key => {
      watchdog.clear(key)
      await attempt("Failed to disconnect channel:", rpc("channels.disconnect", gatewayAccount(key)))
      get().updateChannel(key, { status: "disconnected", error: undefined })
    },
    requestQrCode: channelType => rpc("channels.requestQr", { type: toGatewayChannelId(channelType) }),

    setChannels: channels => set({ channels }),
    updateChannel: (id, changes) =>
      set(({ channels }) => ({
        channels: channels.map(channel => (channel.id === id ? { ...channel, ...changes } : channel)),
      })),
    clearError: () => set({ error: null }),
    scheduleAutoReconnect: watchdog.schedule,
    clearAutoReconnect: watchdog.clear,
  }
})
