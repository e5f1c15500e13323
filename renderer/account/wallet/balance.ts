import { currentUserId } from "../current-user.ts"
import { onCreditIncrease } from "./after-payment.ts"
import { requestBalance } from "./wallet-requests.ts"
import { getWallet, setWallet } from "./wallet-state.ts"

/** Milliseconds between two requests for the balance: several events can ask for it at the same moment (a throttle). */
const minRequestIntervalMs = 3000

let lastRequestAt = Number.NEGATIVE_INFINITY
/** Makes older requests stale: responses can overtake each other, or belong to an earlier user. */
let newestRequest = 0

export async function refreshBalance({ clearBillingFailureOnIncrease = true } = {}): Promise<void> {
  const request = ++newestRequest
  const userId = currentUserId()
  if (userId === undefined) return setWallet({ balanceLoading: false, hasLoadedBalance: false })
  setWallet({ balanceLoading: true })
  const balance = await requestBalance(userId).catch(() => undefined)
  if (request !== newestRequest) return
  setWallet({ balanceLoading: false })
  if (balance === undefined) return
  const before = getWallet()
  lastRequestAt = Date.now()
  setWallet({ balance, hasLoadedBalance: true })
  const hasRisen = before.hasLoadedBalance && balance > before.balance
  if (hasRisen && clearBillingFailureOnIncrease) await onCreditIncrease()
}

export function requestBalanceRefresh(): void {
  if (currentUserId() === undefined || Date.now() - lastRequestAt < minRequestIntervalMs) return
  lastRequestAt = Date.now()
  refreshBalance().catch(console.error)
}

/** Waits until the throttle lets the request through: the last one may have come right before the reply's end. */
export const refreshAfterReply = () => void setTimeout(requestBalanceRefresh, minRequestIntervalMs)

export function resetBalanceRequests(): void {
  newestRequest++
  lastRequestAt = Number.NEGATIVE_INFINITY
}
