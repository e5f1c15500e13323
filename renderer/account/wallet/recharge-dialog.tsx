/*
 * Draws the purchase dialog from the wallet store and keeps no state of its own. `buyFlag` picks
 * the body and the footer together, so the two can't show different steps. Closing goes through
 * `closeDialog`, which also leaves the payment and sets the method back to WeChat.
 */
import { formatThousands } from "../../core/format.ts"
import { Dialog } from "../../ui/dialog.tsx"
import { AmountStep, BuyLine } from "./amount-step.tsx"
import { Coin } from "./coin.tsx"
import { LeavePaymentButton, PaymentStep } from "./payment-step.tsx"
import { useWalletStore } from "./wallet-store.ts"

/** Lets the user buy credit: first the amount, then the payment. */
export default function RechargeDialog() {
  const open = useWalletStore(wallet => wallet.dialogOpen)
  // The balance starts at 0 in the store, so a dash is shown until one has loaded. Otherwise it
  // would look like an empty account.
  const balance = useWalletStore(wallet => (wallet.hasLoadedBalance ? formatThousands(wallet.balance) : "–"))
  const isPaying = useWalletStore(wallet => wallet.buyFlag)
  return (
    <Dialog
      open={open}
      lang="zh"
      data-testid="recharge-dialog"
      onClose={useWalletStore.getState().closeDialog}
      title={
        <span className="flex items-center gap-3">
          <Coin className="size-[36px] text-[16px]" />
          <span className="leading-[20px]">
            充值算力
            <span className="block font-normal text-[13px] text-muted">
              当前余额：<span className="tabular-nums">{balance}</span> 算力
            </span>
          </span>
        </span>
      }
      footer={isPaying ? <LeavePaymentButton /> : <BuyLine />}
    >
      {isPaying ? <PaymentStep /> : <AmountStep />}
    </Dialog>
  )
}
