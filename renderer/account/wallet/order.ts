/*
 * Takes a purchase from the order to its outcome, with its state in the wallet store. startBuy
 * creates the order and hands it to followOrder, which polls until endOrder records an outcome or
 * the order is left. Two things make late responses harmless: newestPurchase for an order still
 * being created, and orderNo in the store for one being polled.
 */
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { sleep } from "../../core/sleep.ts"
import { currentUserId } from "../current-user.ts"
import { inChinese } from "../in-chinese.tsx"
import { clearBillingErrors, refreshGatewayAfterRecharge } from "./after-payment.ts"
import { fetchOrmiCoinRate } from "./amount.ts"
import { refreshBalance } from "./balance.ts"
import { createOrder, type OrderOutcome, orderFailedText, requestOrderOutcome } from "./wallet-requests.ts"
import { canBuy, currentPrice, getWallet, setWallet, type WalletState } from "./wallet-state.ts"

const pollMs = 5000

const messages: Record<OrderOutcome, string> = {
  paid: "订单支付成功！",
  failed: "订单支付失败，请联系管理员处理！",
  expired: "订单支付超时，请重试！",
}

/**
 * Clearing orderNo also ends the polling in followOrder.
 */
const noOrder: Partial<WalletState> = {
  buyFlag: false,
  orderLoading: false,
  orderError: null,
  orderNo: null,
  payCodeUrl: null,
}

/** Makes older purchases stale: an order that is created too late is ignored. */
let newestPurchase = 0

export async function startBuy(): Promise<void> {
  const { buyFlag, tabActive: method } = getWallet()
  // buyFlag is set before the first await, so a second call during a purchase ends here.
  if (buyFlag || !canBuy(getWallet())) return
  const userId = currentUserId()
  if (userId === undefined) return setWallet({ orderError: "当前账号未识别 userId，无法发起充值" })

  const purchase = ++newestPurchase
  setWallet({ ...noOrder, buyFlag: true, orderResult: null })
  // This method needs no order, so only buyFlag is set.
  if (method === "Transfer") return
  setWallet({ orderLoading: true })
  try {
    // Without a coin rate the price has no tokens, so the rate is requested once more. That
    // request hides its failure, hence the second check of totalToken below.
    if (!currentPrice(getWallet()).totalToken) await fetchOrmiCoinRate()
    const price = currentPrice(getWallet())
    if (purchase !== newestPurchase) return
    if (!price.totalToken) throw new Error(orderFailedText)
    const packageId = getWallet().packageData.id
    const order = await createOrder({ userId, packageId, price, method })
    if (purchase !== newestPurchase) return
    setWallet({ ...order, orderLoading: false })
    followOrder(order.orderNo).catch(console.error)
  } catch (error) {
    // buyFlag stays set after a failure, so startBuy does nothing until backFromBuy has reset it.
    if (purchase === newestPurchase) setWallet({ orderLoading: false, orderError: errorMessage(error) })
  }
}

async function followOrder(orderNo: string): Promise<void> {
  const isOpen = () => getWallet().orderNo === orderNo
  while (isOpen()) {
    await sleep(pollMs)
    // Checked after the pause to spare a request, and again after the response, because the user
    // may have gone back meanwhile. A failed request counts as no outcome and is repeated after
    // the next pause.
    const outcome = isOpen() && (await requestOrderOutcome(orderNo).catch(() => undefined))
    if (outcome && isOpen()) await endOrder(orderNo, outcome)
  }
}

async function endOrder(orderNo: string, type: OrderOutcome): Promise<void> {
  const isPaid = type === "paid"
  // Closes the order before the slower work after a payment. The dialog closes only if paid;
  // otherwise it stays open to show the message.
  setWallet({
    ...noOrder,
    orderResult: { type, message: messages[type] },
    ...(isPaid && { dialogOpen: false }),
  })
  if (isPaid) await afterPayment(orderNo)
}

async function afterPayment(orderNo: string): Promise<void> {
  toast.success(inChinese(messages.paid))
  clearBillingErrors()
  // The balance refresh must not react to the risen credit itself, since the gateway refresh
  // beside it already unlocks the platform.
  await Promise.all([
    refreshBalance({ clearBillingFailureOnIncrease: false }),
    refreshGatewayAfterRecharge(`order:${orderNo}`),
  ])
}

/**
 * Goes back from the payment to the amount, also when the dialog is closed. Checks the order once more, since the user
 * may have paid just before.
 */
export function backFromBuy(): void {
  // Both are read before the reset, which clears orderNo, and before the request, during which
  // another user may sign in.
  const { orderNo } = getWallet()
  const userId = currentUserId()
  newestPurchase++
  setWallet({ ...noOrder, orderResult: null })
  if (!orderNo) return
  const checkOrder = async () => {
    if ((await requestOrderOutcome(orderNo)) !== "paid" || currentUserId() !== userId) return
    // Another purchase that has begun in the meantime continues.
    if (getWallet().buyFlag) await afterPayment(orderNo)
    else await endOrder(orderNo, "paid")
  }
  checkOrder().catch(error => console.warn("[wallet] An order could not be checked again:", error))
}

/** To be called when the user has signed out. */
export function cancelPurchase(): void {
  // An order that is still being created is then ignored when its response arrives.
  newestPurchase++
}
