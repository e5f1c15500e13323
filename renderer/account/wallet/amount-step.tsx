/*
 * Provides the two parts of the purchase form. AmountStep holds the payment method, the amount and
 * the offers; BuyLine shows the expected credit, the button to buy and the outcome of the last
 * order. They are connected only through the wallet store: an amount that is typed or chosen above
 * changes the store, and BuyLine computes the price from it again.
 */
import { type ReactNode, useId } from "react"
import { formatThousands } from "../../core/format.ts"
import { Badge } from "../../ui/badge.tsx"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { ignoreDoubleClick } from "../../ui/ignore-double-click.ts"
import { AmountField } from "./amount-field.tsx"
import { PaymentMethods } from "./payment-methods.tsx"
import { canBuy, currentPrice } from "./wallet-state.ts"
import { useWalletStore } from "./wallet-store.ts"

export function AmountStep() {
  // Links the field to the line with the minimum, so that screen readers read it as the field's
  // description.
  const minimumId = useId()
  const minimum = useWalletStore(wallet => wallet.minimumRecharge)
  // As long as this is null, the line with the exchange rate is left out.
  const rate = useWalletStore(wallet => wallet.ormiCoinRate)
  return (
    <div className="space-y-5">
      <Group title="支付方式">
        <PaymentMethods />
      </Group>
      <Group title="充值金额">
        <AmountField noteId={minimumId} />
        <p className="mt-1.5 flex justify-between text-[13px] text-muted">
          <span id={minimumId}>最低充值 ¥{formatThousands(minimum)}</span>
          {rate !== null && <span>1元 = {formatThousands(rate)} 算力</span>}
        </p>
        <Tiers />
      </Group>
    </div>
  )
}

/**
 * A legend names its fieldset for screen readers, so the controls inside are announced with the
 * group's title.
 */
const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <fieldset>
    <legend className="mb-2 font-medium text-[13px] text-muted">{title}</legend>
    {children}
  </fieldset>
)

/**
 * Choosing an offer only sets the amount to its actualPrice; the purchase still needs the button.
 * An offer without a description would begin with a space, which trim removes. Without offers the
 * grid is empty and hidden, so its margin takes no room.
 */
function Tiers() {
  const tiers = useWalletStore(wallet => wallet.packageData.packageOptions)
  return (
    <div className="mt-4 grid grid-cols-[repeat(auto-fit,minmax(110px,1fr))] gap-2 empty:hidden">
      {tiers.map(tier => (
        <Button
          key={tier.id}
          variant="outline"
          data-testid={`recharge-quick-${tier.id}`}
          className="h-[36px]! px-1! font-normal!"
          onClick={() => useWalletStore.getState().applyQuickSelect(tier)}
        >
          {`${tier.description} ¥${formatThousands(tier.actualPrice)}`.trim()}
          {tier.isHot === 1 && (
            <Badge tone="warn" className="absolute -top-[9px] right-[7px] h-[16px]! px-1! text-[10px]!">
              HOT
            </Badge>
          )}
        </Button>
      ))}
    </div>
  )
}

/** Rounds computed numbers, which can have many decimals. */
const coins = (count: number) => formatThousands(Math.round(count * 100) / 100)

/**
 * Has a colour for each type of order result. An orderError comes without a type and is shown as
 * "failed".
 */
const resultTones = { paid: "text-ok", failed: "text-danger", expired: "text-warn" }

/**
 * Subscribes to the whole wallet, because currentPrice and canBuy take all of it.
 */
export function BuyLine() {
  const wallet = useWalletStore()
  // Rounded only for display: 12.3456 is shown as 12.35. If baseToken is 0 the whole estimate is
  // left out, if extraToken is 0 only the bonus.
  const { baseToken, extraToken } = currentPrice(wallet)
  // The result of an order takes precedence over an error, so only one message is shown.
  const { orderResult, orderError } = wallet
  return (
    <div className="flex-1">
      <div className="flex items-center justify-between gap-4">
        <p className="text-[13px] text-muted">
          {baseToken > 0 && (
            <>
              预计到账：<span className="font-medium text-ink tabular-nums">{coins(baseToken)} 算力</span>
              {extraToken > 0 && ` + ${coins(extraToken)} 算力（折扣赠送）`}
            </>
          )}
        </p>
        <Button
          data-testid="recharge-confirm"
          disabled={!canBuy(wallet)}
          onClick={ignoreDoubleClick(wallet.startBuy)}
        >
          立即充值
        </Button>
      </div>
      <p
        role="status"
        className={cx("mt-2 text-[13px] empty:hidden", resultTones[orderResult?.type ?? "failed"])}
      >
        {orderResult?.message ?? orderError}
      </p>
    </div>
  )
}
