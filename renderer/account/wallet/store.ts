import type { StoreApi, UseBoundStore } from "zustand"
import { onOtherUser } from "../current-user.ts"
import { forgetGatewayRefresh } from "./after-payment.ts"
import {
  applyQuickSelect,
  fetchMinimumRecharge,
  fetchOrmiCoinRate,
  fetchPackages,
  setCustomInput,
} from "./amount.ts"
import { forgetBalance, refreshBalance, requestBalanceRefresh } from "./balance.ts"
import { forgetOrder, leaveOrder, startBuy } from "./order.ts"
import { getWallet, initialWallet, setWallet, type WalletState, walletStore } from "./state.ts"

const actions = {
  refreshBalance,
  /** For whoever only guesses that it has changed: asks once in three seconds at most. */
  requestBalanceRefresh,

  async openDialog(): Promise<void> {
    if (getWallet().preparingDialog) return
    setWallet({ preparingDialog: true, orderResult: null })
    await Promise.all([fetchPackages(), fetchOrmiCoinRate(), fetchMinimumRecharge(), refreshBalance()])
    // Not after signing out.
    if (getWallet().preparingDialog) setWallet({ dialogOpen: true, preparingDialog: false })
  },
  closeDialog(): void {
    leaveOrder()
    setWallet({ dialogOpen: false, tabActive: "WeChat" })
  },

  setTab: (tabActive: WalletState["tabActive"]) => setWallet({ tabActive }),
  setCustomInput,
  applyQuickSelect,
  startBuy,
  backFromBuy: leaveOrder,

  reset(): void {
    forgetBalance()
    forgetOrder()
    forgetGatewayRefresh()
    setWallet(initialWallet)
  },
}

/**
 * `balance.ts` watches the credit, `amount.ts` holds what the dialog offers, `order.ts` sees a purchase through, and
 * `after-payment.ts` undoes what the lack of credit has done.
 */
export const useWalletStore = walletStore as unknown as UseBoundStore<StoreApi<WalletState & typeof actions>>
useWalletStore.setState(actions)

onOtherUser(actions.reset)
