import { currentUserId } from "../current-user.ts"
import { creditHasRisen } from "./after-payment.ts"
import { getWallet, setWallet } from "./state.ts"
import { askBalance } from "./wallet-requests.ts"

/** Milliseconds between two requests for the balance: several events can ask for it at the same moment (a throttle). */
const quietMs = 3000

let lastLookAt = Number.NEGATIVE_INFINITY
/** Makes older requests stale: responses can overtake each other, or belong to an earlier user. */
let newestRequest = 0

export async function refreshBalance({ clearBillingFailureOnIncrease = true } = {}): Promise<void> {
  const request = ++newestRequest
  const userId = currentUserId()
  if (userId === undefined) return setWallet({ balanceLoading: false, hasLoadedBalance: false })
  setWallet({ balanceLoading: true })
  const balance = await askBalance(userId).catch(() => undefined)
  if (request !== newestRequest) return
  setWallet({ balanceLoading: false })
  if (balance === undefined) return
  const before = getWallet()
  lastLookAt = Date.now()
  setWallet({ balance, hasLoadedBalance: true })
  const hasRisen = before.hasLoadedBalance && balance > before.balance
  if (hasRisen && clearBillingFailureOnIncrease) await creditHasRisen()
}

export function requestBalanceRefresh(): void {
  if (currentUserId() === undefined || Date.now() - lastLookAt < quietMs) return
  lastLookAt = Date.now()
  refreshBalance().catch(console.error)
}

/** Waits until the throttle lets the request through: the last one may have come right before the reply's end. */
export const lookAfterReply = () => void setTimeout(requestBalanceRefresh, quietMs)

export function forgetBalance(): void {
  newestRequest++
  lastLookAt = Number.NEGATIVE_INFINITY
}
