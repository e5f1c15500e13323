import { payableAmount, type Tier } from "./price.ts"
import { requestCoinRate, requestMinimumRecharge, requestPackage } from "./wallet-requests.ts"
import { getWallet, setWallet } from "./wallet-state.ts"

/** The amount that the user buys, and the platform's offers. What can't be loaded stays as it is. */

export const setCustomInput = (amount?: number) => setWallet({ customInput: payableAmount(amount) })

/** Chooses the amount from which an offer applies. */
export const applyQuickSelect = ({ actualPrice }: Tier) => setCustomInput(actualPrice)

export async function fetchOrmiCoinRate(): Promise<void> {
  const ormiCoinRate = await requestCoinRate().catch(() => undefined)
  if (ormiCoinRate !== undefined) setWallet({ ormiCoinRate })
}

export async function fetchMinimumRecharge(): Promise<void> {
  const minimumRecharge = await requestMinimumRecharge().catch(() => undefined)
  if (minimumRecharge && minimumRecharge > 0) setWallet({ minimumRecharge })
}

/** Loads the offers. Without an amount yet, chooses the one that the platform recommends. */
export async function fetchPackages(): Promise<void> {
  const packageData = await requestPackage().catch(() => undefined)
  if (!packageData) return
  setWallet({ packageData })
  const preferred = packageData.packageOptions.find(({ isHot }) => isHot === 1)
  if (preferred && !getWallet().customInput) applyQuickSelect(preferred)
}
