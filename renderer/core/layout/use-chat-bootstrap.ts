import { useEffect, useRef } from "react"
import { useWalletStore } from "../../account/wallet/wallet-store.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { gatewayInstance, isGatewayReady } from "../gateway-state.ts"
import { callPages } from "../page-events.ts"
import { useGatewayStore } from "../stores/gateway.ts"
import { useProvidersStore } from "../stores/providers.ts"

/** Loads the list of chats whenever the gateway becomes ready, and the open chat once for each connection to it. */
export function useChatBootstrap(): void {
  const ready = useGatewayStore(({ status }) => isGatewayReady(status))
  const instance = useGatewayStore(({ status }) => gatewayInstance(status))
  const historyLoadedFor = useRef<string>(null)

  useEffect(() => {
    if (!ready) return
    let current = true
    const load = async () => {
      refreshProviders()
      useWalletStore.getState().requestBalanceRefresh()
      await useChatStore.getState().loadSessions()
      if (!current || historyLoadedFor.current === instance) return
      historyLoadedFor.current = instance
      await useChatStore.getState().loadHistory()
      await callPages(page => page.ready?.())
    }
    load().catch(error => console.warn("[sidebar] Failed to load the open chat:", error))
    return () => {
      current = false
    }
  }, [ready, instance])

  useChatListRetry(ready)
}

const retryMs = 2000

/**
 * Retries until the list of chats has loaded. The request can fail. And a change of the account resets the chats, while
 * the gateway's restart, which would load them, waits until no agent is working.
 */
function useChatListRetry(ready: boolean): void {
  const hasList = useChatStore(chat => chat.sessionsListed)
  useEffect(() => {
    if (!ready || hasList) return
    const timer = setInterval(
      () => loadChats().catch(error => console.warn("[sidebar] Failed to load the chats:", error)),
      retryMs,
    )
    return () => clearInterval(timer)
  }, [ready, hasList])
}

async function loadChats(): Promise<void> {
  await useChatStore.getState().loadSessions()
  if (useChatStore.getState().sessionsListed) await useChatStore.getState().loadHistory()
}

const refreshProviders = () =>
  useProvidersStore
    .getState()
    .refreshProviderSnapshot()
    .catch(error =>
      console.warn("[sidebar] Failed to refresh provider snapshot during chat bootstrap:", error),
    )
