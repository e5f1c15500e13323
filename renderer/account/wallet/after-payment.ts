import { platformAccountId } from "../../../common/platform-account.ts"
import { getSession, setSession } from "../../acp/session/session-store.ts"
import { clearLegacyCreditError, isCreditError } from "../../chat-state/credit-errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"

/** Milliseconds. Orders that are paid within this time need only one restart. */
const restartPauseMs = 60_000

let lastRefresh = { key: "", at: Number.NEGATIVE_INFINITY }

/**
 * To be called when the credit has risen, for whatever reason. Removes the errors about missing credit from the chats,
 * and makes the gateway use the platform's models again.
 */
export async function onCreditIncrease(): Promise<void> {
  clearBillingErrors()
  await unlockPlatform().catch(warnOfGateway)
}

/** Removes the errors about missing credit from both chat pages. */
export function clearBillingErrors(): void {
  clearLegacyCreditError()
  const { error, activeSessionKey } = getSession()
  if (error && isCreditError(error, activeSessionKey ?? "")) setSession({ error: null })
}

/** Restarts the gateway after a payment, so that it uses the platform's models again. `key` identifies the order. */
export async function refreshGatewayAfterRecharge(key: string): Promise<void> {
  if (key === lastRefresh.key || Date.now() - lastRefresh.at < restartPauseMs) {
    console.info("[wallet] skipped duplicate Gateway refresh after recharge:", key)
    return
  }
  lastRefresh = { key, at: Date.now() }
  console.info("[wallet] refreshing Gateway after recharge:", key)
  try {
    await unlockPlatform()
    await useGatewayStore.getState().restart("wallet_recharge_refresh")
  } catch (error) {
    warnOfGateway(error)
  }
}

/** Lets the next payment restart the gateway at once. */
export function resetGatewayRefresh(): void {
  lastRefresh = { key: "", at: Number.NEGATIVE_INFINITY }
}

/** After a refused payment, the gateway doesn't use a provider's models for a while (a cooldown). */
const unlockPlatform = () => hostApi.providers.clearAuthLockouts(platformAccountId)

const warnOfGateway = (error: unknown) =>
  console.warn("[wallet] failed to clear gateway billing state after recharge:", error)
