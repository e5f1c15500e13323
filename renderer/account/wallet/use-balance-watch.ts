import { useEffect } from "react"
import { isRunEnd } from "../../chat-state/runs/run-record.ts"
import { hostEvents } from "../../core/host/host-events.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { refreshAfterReply } from "./balance.ts"
import { useWalletStore } from "./wallet-store.ts"

/** Keeps the balance current: replies cost credit, and in other windows it can be bought. */
export function useBalanceWatch(): void {
  const userId = usePlatformApiKeyStore(({ info }) => info?.userId ?? undefined)
  useEffect(() => {
    const { refreshBalance, requestBalanceRefresh } = useWalletStore.getState()
    const { refreshInfo } = usePlatformApiKeyStore.getState()
    const isKnown = userId !== undefined
    const look = () => {
      // If the page was started offline, the user's id is still unknown.
      if (isKnown) requestBalanceRefresh()
      else refreshInfo().catch(console.error)
    }
    const onVisibilityChange = () => document.visibilityState === "visible" && look()

    if (isKnown) refreshBalance().catch(console.error)
    else look()
    const stopFollowing = hostEvents.onChatRuntimeEvent(event => isRunEnd(event) && refreshAfterReply())
    window.addEventListener("focus", look)
    document.addEventListener("visibilitychange", onVisibilityChange)
    return () => {
      stopFollowing()
      window.removeEventListener("focus", look)
      document.removeEventListener("visibilitychange", onVisibilityChange)
    }
  }, [userId])
}
