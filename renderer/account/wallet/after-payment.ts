import { platformAccountId } from "../../../common/platform-account.ts"
import { getSession, setSession } from "../../acp/session/state.ts"
import { forgetCreditErrors, lacksCredit } from "../../chat-state/credit.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"

/** What the application undoes of the time without credit. */

/** One restart is enough for orders that are paid soon after each other. */
const restartPauseMs = 60_000

let lastRefresh = { key: "", at: Number.NEGATIVE_INFINITY }

/** However the credit came: the chats say no longer that it is missing, and the gateway asks the platform's models again. */
export async function creditHasRisen(): Promise<void> {
  clearBillingErrors()
  await unlockPlatform().catch(warnOfGateway)
}

export function clearBillingErrors(): void {
  forgetCreditErrors()
  const { error, activeSessionKey } = getSession()
  if (error && lacksCredit(error, activeSessionKey ?? "")) setSession({ error: null })
}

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

export function forgetGatewayRefresh(): void {
  lastRefresh = { key: "", at: Number.NEGATIVE_INFINITY }
}

/** After a refused payment the gateway leaves a provider's models alone for a while. */
const unlockPlatform = () => hostApi.providers.clearAuthLockouts(platformAccountId)

const warnOfGateway = (error: unknown) =>
  console.warn("[wallet] failed to clear gateway billing state after recharge:", error)
