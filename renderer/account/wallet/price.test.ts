/*
 * Checks the pure price functions with tables of inputs and expected results, so no store or host
 * is needed.
 */
import { expect, test } from "vitest"
import { payableAmount, priceOf } from "./price.ts"

/**
 * Only the threshold and the rate matter to these tests. The threshold also serves as the id.
 */
const tier = (actualPrice: number, discountRate: number) => ({
  ...{ id: actualPrice, description: "", originalRate: 1, isHot: 0 },
  ...{ actualPrice, discountRate },
})
const shop = { price: 0, token: 0, packageOptions: [tier(50, 90), tier(200, 80)] }

// In the second row, 100 yuan reach the tier at 50 but not the one at 200: 100 × 10 = 1000 coins,
// plus 10% = 1100.
test.each([
  [30, 10, { discountRate: 100, baseToken: 300, extraToken: 0, totalToken: 300 }],
  [100, 10, { discountRate: 90, baseToken: 1000, extraToken: 100, totalToken: 1100 }],
  [200, 10, { discountRate: 80, baseToken: 2000, extraToken: 400, totalToken: 2400 }],
  [100, null, { actualPrice: 100, discountRate: 100, totalToken: 0 }],
  [100, 0, { actualPrice: 100, totalToken: 0 }],
  [undefined, 10, { actualPrice: 0, totalToken: 0 }],
])("computes discount and coins for %s yuan at an exchange rate of %s", (amount, rate, price) =>
  expect(priceOf(amount, shop, rate)).toMatchObject(price),
)

// 0.004 yuan round to 0, which can't be paid.
test.each([
  [99.999, 100],
  [0.004, undefined],
  [-5, undefined],
  [Number.NaN, undefined],
  [Number.POSITIVE_INFINITY, undefined],
])("the payable amount for %s is %s", (amount, payable) => expect(payableAmount(amount)).toBe(payable))
