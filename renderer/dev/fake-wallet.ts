import type { PlatformHandlers } from "./platform-handlers.ts"

let balance = 1234.5

/** By order number. An order counts as paid once its state has been requested twice. */
const orders = new Map<string, { coins: number; timesAsked: number }>()

function isPaid(orderNo: string): boolean {
  const order = orders.get(orderNo)
  if (order && ++order.timesAsked === 2) balance += order.coins
  return order !== undefined && order.timesAsked > 1
}

const tier = (id: number, description: string, actualPrice: string, discountRate: string, isHot = 0) => ({
  ...{ id, description, actualPrice, discountRate, isHot },
  originalRate: "1",
})

export const fakeWallet: PlatformHandlers = {
  "GET /ai/vip/balance": () => ({ code: 200, data: balance }),
  "GET /system/config/configKey/CNY_TO_ORMICOIN": () => ({ code: 200, msg: "10" }),
  "GET /system/config/configKey/sys_minimum_recharge": () => ({ code: 200, msg: "100" }),
  "GET /ai/setting/list": () => ({
    code: 200,
    rows: [
      {
        ...{ id: 7, price: "1", token: "10" },
        packageOptions: [
          tier(1, "轻量包", "200", "100"),
          tier(2, "标准包", "500", "95"),
          tier(3, "团队包", "1000", "90", 1),
          tier(4, "企业包", "5000", "85"),
        ],
      },
    ],
  }),
  "POST /ai/order/createOrder": ({ body }) => {
    const orderNo = `T${Date.now()}`
    orders.set(orderNo, { coins: (body as { allToken: number }).allToken, timesAsked: 0 })
    const code = `https://pay.example/${orderNo}`
    return { code: 200, data: { orderNo, wxCodeUrl: code, aliCodeUrl: code } }
  },
  "GET /ai/order/getOrderByOrderNo": ({ query }) => ({
    code: 200,
    data: { orderStatus: isPaid(query.get("orderNo") ?? "") ? "1" : "0", validDate: null },
  }),
}
