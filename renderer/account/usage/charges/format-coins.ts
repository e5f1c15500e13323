import { formatThousands } from "../../../core/format.ts"

/** Returns "1,234.0", with as many decimals as there are, up to eight. */
export function formatCoins(value: unknown): string {
  const coins = Number(value)
  if (!Number.isFinite(coins)) return "0.0"
  return formatThousands(coins.toFixed(8).replace(/(\.\d+?)0+$/, "$1"))
}
