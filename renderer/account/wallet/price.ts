/** A discount for all amounts from `actualPrice` on. */
export interface Tier {
  id: string | number
  description: string
  /** In yuan. */
  actualPrice: number
  originalRate: number
  /** Percent. At 90, the user pays the full price and gets 10% more coins. */
  discountRate: number
  isHot: number
}

export interface RechargePackage {
  id?: string | number
  price: number
  token: number
  packageOptions: readonly Tier[]
}

export interface Price {
  /** In yuan. */
  actualPrice: number
  originalRate: number
  discountRate: number
  /** Coins. */
  baseToken: number
  extraToken: number
  totalToken: number
}

const noPrice: Price = {
  actualPrice: 0,
  originalRate: 0,
  discountRate: 100,
  baseToken: 0,
  extraToken: 0,
  totalToken: 0,
}

/** Rounds an amount in yuan to the cent. Returns undefined if it can't be paid. */
export function payableAmount(amount: number | undefined): number | undefined {
  const rounded = Math.round((amount ?? 0) * 100) / 100
  return rounded > 0 && Number.isFinite(rounded) ? rounded : undefined
}

/** Without a rate, only the amount itself is known. */
export function priceOf(
  amount: number | undefined,
  { price, packageOptions }: RechargePackage,
  coinsPerYuan: number | null,
): Price {
  if (!amount) return noPrice
  if (!coinsPerYuan || coinsPerYuan < 0) return { ...noPrice, actualPrice: amount }
  const baseToken = amount * coinsPerYuan
  // The tiers are sorted by price, so the last one that the amount reaches is the best.
  const tier = packageOptions.findLast(({ actualPrice }) => actualPrice <= amount)
  const discountRate = tier?.discountRate ?? 100
  const extraToken = (baseToken * (100 - discountRate)) / 100
  return {
    actualPrice: amount,
    originalRate: tier?.originalRate ?? amount / (price || amount),
    discountRate,
    baseToken,
    extraToken,
    totalToken: baseToken + extraToken,
  }
}
