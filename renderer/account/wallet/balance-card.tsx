/*
 * Shows the balance from the wallet store, as a round button when collapsed and otherwise as a row
 * with a button of its own. Either button calls openDialog, and both show that the dialog is being
 * prepared. The card doesn't request the balance in its own code: it runs useBalanceWatch and
 * draws what the store contains.
 */
import { Wallet } from "lucide-react"
import { formatThousands } from "../../core/format.ts"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"
import { Coin } from "./coin.tsx"
import { RoundButton } from "./round-button.tsx"
import { useBalanceWatch } from "./use-balance-watch.ts"
import { useWalletStore } from "./wallet-store.ts"

/** The user's credit, with a button to buy more. */
export function BalanceCard({ collapsed }: { collapsed: boolean }) {
  // Has to stand before the early return below, since hooks must run in the same order at each
  // render. It also stays active when the layout changes.
  useBalanceWatch()
  // Gives false before the first balance and text afterwards, so a loaded balance of 0 still
  // appears as a number. The card renders again only if the text changes, not with each update of
  // the wallet.
  const balance = useWalletStore(wallet => wallet.hasLoadedBalance && formatThousands(wallet.balance))
  // A reload keeps the earlier number, which is dimmed under a moving gradient instead of being
  // replaced by the dash.
  const isLoading = useWalletStore(wallet => wallet.balanceLoading)
  const isPreparing = useWalletStore(wallet => wallet.preparingDialog)
  const { openDialog } = useWalletStore.getState()
  const shownBalance = balance || "–"

  // In this layout aria-disabled announces the preparation but, unlike disabled, leaves the button
  // focusable. When nothing is being prepared, undefined omits the attribute.
  if (collapsed) {
    return (
      <RoundButton
        lang="zh"
        data-testid="sidebar-recharge-collapsed"
        aria-label="充值算力"
        aria-disabled={isPreparing || undefined}
        onClick={openDialog}
        tooltip={
          <span lang="zh">
            算力余额：<b>{shownBalance}</b>
            <br />
            点击充值
          </span>
        }
      >
        {isPreparing ? <Spinner /> : <Coin />}
      </RoundButton>
    )
  }
  // Has the same height as the row in AccountCard, and the coin's column is as wide as the avatar
  // there, 36px, so the texts of both rows line up.
  return (
    <div
      lang="zh"
      data-testid="sidebar-recharge-card"
      className="flex h-[50px] items-center gap-[8px] px-[6px] low:h-[34px]"
    >
      <div className="relative flex h-full min-w-0 flex-1 items-center gap-[8px] overflow-hidden">
        <span className="flex w-[36px] shrink-0 justify-center">
          <Coin />
        </span>
        {/* If one line is too narrow, the label is hidden, not the number. */}
        <div className="min-w-0 leading-[17px] low:flex low:h-[17px] low:flex-wrap low:content-end low:items-baseline low:gap-x-1.5 low:overflow-hidden">
          <div className="text-[11px] whitespace-nowrap text-faint">算力余额</div>
          <div className="truncate text-[11px] text-faint">
            <span
              className={cx(
                "font-semibold text-[13px] text-ink tabular-nums transition-opacity",
                // Most responses arrive before this is visible.
                isLoading && "opacity-60 delay-200",
              )}
            >
              {shownBalance}
            </span>{" "}
            算力
          </div>
        </div>
        {isLoading && (
          <span
            aria-hidden
            className="absolute inset-0 animate-sweep bg-linear-to-r from-transparent via-hover to-transparent opacity-70 motion-reduce:hidden"
          />
        )}
      </div>
      <WorkingButton
        variant="outline"
        size="sm"
        data-testid="sidebar-recharge-button"
        className="px-[6px]! [&>span]:gap-1"
        work={isPreparing && "充值"}
        onClick={openDialog}
      >
        <Wallet size={14} aria-hidden className="text-muted" />
        充值
      </WorkingButton>
    </div>
  )
}
