import { useEffect, useState } from "react"
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import type { DeliveryChoice } from "./delivery-choice.ts"

/** Loads the recipients that the chosen account can write to. */
export function useTargets({ channel, accountId }: DeliveryChoice) {
  const [targets, setTargets] = useState<DeliveryTarget[]>([])
  const [isLoading, setLoading] = useState(false)
  const channelType = channel?.channelType
  const isReady = Boolean(channel && (accountId || !channel.accounts.length))

  useEffect(() => {
    setTargets([])
    if (!channelType || !isReady) return
    let isCurrent = true
    setLoading(true)
    requestTargets(channelType, accountId)
      .catch((error): DeliveryTarget[] => {
        console.warn("Failed to load channel targets:", error)
        return []
      })
      .then(found => {
        if (!isCurrent) return
        setTargets(found)
        setLoading(false)
      })
    return () => {
      isCurrent = false
      setLoading(false)
    }
  }, [channelType, accountId, isReady])
  return { targets, isLoading }
}

async function requestTargets(channelType: string, accountId: string): Promise<DeliveryTarget[]> {
  return (await hostApi.channels.targets({ channelType, ...(accountId && { accountId }) })).targets
}
