import { useCallback, useEffect, useState } from "react"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { reuseUnchanged } from "../../core/structural-sharing.ts"
import { isKnownChannel, metaOf } from "../channels/catalog.ts"

export interface DeliveryChannel extends Pick<ChannelView, "channelType" | "defaultAccountId"> {
  accounts: Pick<ChannelAccountView, "accountId" | "name">[]
}

export const isDeliveryChannelSupported = (channelType: string) =>
  isKnownChannel(channelType) && metaOf(channelType).isDeliveryChannel

/** The channels that are set up. Empty if the request fails. */
export function useDeliveryChannels() {
  const [channels, setChannels] = useState<DeliveryChannel[]>([])
  const load = useCallback(() => {
    requestChannels()
      .catch((error): DeliveryChannel[] => {
        console.warn("Failed to load delivery channels:", error)
        return []
      })
      .then(found => setChannels(known => reuseUnchanged(known, found)))
  }, [])
  useEffect(load, [load])
  return { channels, load }
}

async function requestChannels(): Promise<DeliveryChannel[]> {
  const response: { success: boolean; channels?: DeliveryChannel[]; error?: string } =
    await hostApi.channels.accounts()
  if (!response.success) throw new Error(response.error || "Failed to load delivery channels")
  return response.channels ?? []
}
