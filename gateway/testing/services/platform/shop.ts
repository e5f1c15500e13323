/*
 * Keeps orders and a balance in memory and lets a client create an order, pay it and ask for its
 * status. An order starts with status "0", and `pay` sets it to "1" and adds its coins to the
 * balance. The routes read the same `orders` and `shop` objects that the caller gets, so a change
 * by a test shows in the next response.
 */
import type { FakeResponse, ReceivedRequest } from "../http-service.ts"
import { done, refusal } from "./accounts.ts"
import { minutes, platformTime } from "./times.ts"

export interface Order {
  orderNo: string
  /** "0" awaits payment, "1" is paid, "4" has failed. A test can change it. */
  orderStatus: string
  validDate: string
  coins: number
  /** The body of the request that created the order. */
  content: ReceivedRequest["body"]
}

/** The routes for the balance and for recharging it. */
export function openShop(url: () => string) {
  const orders: Order[] = []
  const shop = { balance: 1234.5, rate: "10", minimum: "100" }

  /** Marks an order as paid, the last one by default. Returns whether it exists. */
  function pay(orderNo = orders.at(-1)?.orderNo): boolean {
    // Without any orders, the default is undefined too, so nothing is found and the result is
    // false.
    const order = orders.find(order => order.orderNo === orderNo)
    // Must run before the status changes, so that paying twice adds the coins once. With 1000
    // coins, the balance goes from 1234.5 to 2234.5 and stays there.
    if (order?.orderStatus === "0") shop.balance += order.coins
    if (order) order.orderStatus = "1"
    return Boolean(order)
  }
  const routes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    "/ai/vip/balance": () => ({ ...done, data: shop.balance }),
    "/system/config/configKey/CNY_TO_ORMICOIN": () => ({ code: 200, msg: shop.rate }),
    "/system/config/configKey/sys_minimum_recharge": () => ({ code: 200, msg: shop.minimum }),
    "/ai/setting/list": () => ({ ...done, rows: [recharge], total: 1 }),
    "/ai/order/createOrder"({ body }) {
      const coins = Number(body.allToken)
      // Written as a negation to refuse NaN as well, which a missing or unreadable `allToken`
      // gives.
      if (!(coins > 0)) return refusal("订单金额错误")
      const orderNo = `order-${orders.length + 1}`
      const validDate = platformTime(Date.now() + 30 * minutes)
      orders.push({ orderNo, orderStatus: "0", validDate, coins, content: body })
      const code = `${url()}/pay/${orderNo}`
      // The payment method only decides under which name the link is returned. Opening the link
      // calls `pay`, through `respondOutside` in platform.ts.
      const isWechat = body.paymentMethod === "2"
      return { ...done, data: { orderNo, [isWechat ? "wxCodeUrl" : "aliCodeUrl"]: code } }
    },
    "/ai/order/getOrderByOrderNo"({ path }) {
      const orderNo = new URL(path, url()).searchParams.get("orderNo")
      const order = orders.find(order => order.orderNo === orderNo)
      if (!order) return refusal("订单不存在")
      const { orderStatus, validDate } = order
      return { ...done, data: { orderNo, orderStatus, validDate } }
    },
  }
  return { routes, orders, shop, pay }
}

const tier = (id: number, actualPrice: string, discountRate: number, isHot = 0) => ({
  id,
  description: `¥${actualPrice} 套餐`,
  actualPrice,
  originalRate: 1,
  discountRate,
  isHot,
})

const recharge = {
  id: 7,
  price: "1",
  token: "10",
  packageOptions: [tier(1, "100", 100), tier(2, "500", 90, 1), tier(3, "1000", 80)],
}
