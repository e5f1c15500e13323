/** What an amount costs more than the tiers below it, and what it brings. */
export interface Tier {
  id: string | number
  description: string
  /** In yuan. */
  actualPrice: number
  originalRate: number
  /** Percent of the full price: what is missing to 100 comes on top as coins. */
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

/** In yuan, to the cent. Nothing for what can't be paid. */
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
  // They rise in price: the last one that the amount reaches is the best.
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
