import { useEffect } from "react"
import { hostApi } from "../../core/host/host-api.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useProvidersStore } from "../../core/stores/providers.ts"

const refresh = () => useProvidersStore.getState().refreshProviderSnapshot()

/** Keeps the model picker up to date, even if the page has missed the event that the gateway is running. */
export function useFreshProviders(): void {
  const state = useGatewayStore(gateway => gateway.status.state)
  useEffect(() => {
    refresh()
  }, [])
  useEffect(() => {
    if (state === "running") return
    let isCurrent = true
    hostApi.gateway
      .status()
      .then(status => {
        if (isCurrent && status.state === "running") refresh()
      })
      .catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [state])
}
