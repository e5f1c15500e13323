import { currentUserId } from "../current-user.ts"
import { creditHasRisen } from "./after-payment.ts"
import { getWallet, setWallet } from "./state.ts"
import { askBalance } from "./wallet-requests.ts"

/** Several things can be reasons to look at the same moment. */
const quietMs = 3000

let lastLookAt = Number.NEGATIVE_INFINITY
/** Answers can overtake each other, and an earlier user's may still come. */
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

/** The cost of a reply has to show, also when somebody has looked right before its end. */
export const lookAfterReply = () => void setTimeout(requestBalanceRefresh, quietMs)

export function forgetBalance(): void {
  newestRequest++
  lastLookAt = Number.NEGATIVE_INFINITY
}
