import { useCallback, useEffect, useRef, useState } from "react"
import { hostApi } from "../../core/host/host-api.ts"
import { hostEvents } from "../../core/host/host-events.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { reuseUnchanged } from "../../core/structural-sharing.ts"
import type { ChannelGroup } from "./bound-accounts.ts"

/**
 * The messengers' accounts with their agents. The caller loads them first, then they follow the gateway's events. A
 * failed request leaves the last result.
 */
export function useChannelGroups() {
  const [groups, setGroups] = useState<ChannelGroup[]>([])
  const lastRequestId = useRef(0)

  const load = useCallback(async () => {
    const request = ++lastRequestId.current
    const response = await hostApi.channels.accounts().catch(() => undefined)
    if (!response || request !== lastRequestId.current) return
    setGroups(known => reuseUnchanged<ChannelGroup[]>(known, response.channels ?? []))
  }, [])

  useEffect(() => hostEvents.onGatewayChannelStatus(load), [load])
  useEffect(
    () =>
      useGatewayStore.subscribe(({ status }, before) => {
        if (status.state === "running" && before.status.state !== "running") load()
      }),
    [load],
  )
  return { groups, load }
}
