/*
 * Renders a row of toggle buttons for choosing how to pay. The choice isn't kept here but in the
 * wallet store's `tabActive`: a click writes it through `setTab`, and the subscription then
 * redraws the pressed button. The payment step reads the same field.
 */
import { Landmark, MessageCircle, ScanLine } from "lucide-react"
import { cx } from "../../ui/cx.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { useWalletStore } from "./wallet-store.ts"

/**
 * Without `as const`, each `value` would widen to `string`, which `setTab` doesn't accept.
 */
const methods = [
  { value: "WeChat", label: "微信支付", icon: MessageCircle },
  { value: "Alipay", label: "支付宝支付", icon: ScanLine },
  { value: "Transfer", label: "对公转账", icon: Landmark },
] as const

export function PaymentMethods() {
  const chosen = useWalletStore(wallet => wallet.tabActive)
  // Bank transfer is offered only if the account has an image for it, because that image is all
  // the payment step shows for this method.
  const hasBankDetails = usePlatformApiKeyStore(account => account.transferImage !== "")
  return (
    <div className="grid auto-cols-fr grid-flow-col gap-2">
      {methods.map(
        ({ value, label, icon: Icon }) =>
          (value !== "Transfer" || hasBankDetails) && (
            <button
              key={value}
              type="button"
              data-testid={`recharge-paymethod-${value}`}
              aria-pressed={value === chosen}
              onClick={() => useWalletStore.getState().setTab(value)}
              className={cx(
                "flex h-[36px] items-center justify-center gap-2 rounded-lg border transition-colors",
                value === chosen
                  ? "border-accent bg-accent-soft font-medium text-accent"
                  : "border-line bg-surface text-ink hover:border-line-strong hover:bg-hover",
              )}
            >
              <Icon size={16} aria-hidden className={cx(value !== chosen && "text-muted")} />
              {label}
            </button>
          ),
      )}
    </div>
  )
}
