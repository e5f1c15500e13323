import type { StoreApi, UseBoundStore } from "zustand"
import { onUserChange } from "../current-user.ts"
import { resetGatewayRefresh } from "./after-payment.ts"
import {
  applyQuickSelect,
  fetchMinimumRecharge,
  fetchOrmiCoinRate,
  fetchPackages,
  setCustomInput,
} from "./amount.ts"
import { refreshBalance, requestBalanceRefresh, resetBalanceRequests } from "./balance.ts"
import { backFromBuy, cancelPurchase, startBuy } from "./order.ts"
import { getWallet, initialWallet, setWallet, type WalletState, walletStore } from "./wallet-state.ts"

const actions = {
  refreshBalance,
  /** For events that may have changed the balance: sends at most one request in three seconds. */
  requestBalanceRefresh,

  async openDialog(): Promise<void> {
    if (getWallet().preparingDialog) return
    setWallet({ preparingDialog: true, orderResult: null })
    await Promise.all([fetchPackages(), fetchOrmiCoinRate(), fetchMinimumRecharge(), refreshBalance()])
    // False if the user has signed out in the meantime.
    if (getWallet().preparingDialog) setWallet({ dialogOpen: true, preparingDialog: false })
  },
  closeDialog(): void {
    backFromBuy()
    setWallet({ dialogOpen: false, tabActive: "WeChat" })
  },

  setTab: (tabActive: WalletState["tabActive"]) => setWallet({ tabActive }),
  setCustomInput,
  applyQuickSelect,
  startBuy,
  backFromBuy,

  reset(): void {
    resetBalanceRequests()
    cancelPurchase()
    resetGatewayRefresh()
    setWallet(initialWallet)
  },
}

/**
 * The credit of the signed-in user: `balance.ts` loads it, `amount.ts` loads the offers, `order.ts` handles a purchase,
 * and `after-payment.ts` undoes what the lack of credit has caused.
 */
export const useWalletStore = walletStore as unknown as UseBoundStore<StoreApi<WalletState & typeof actions>>
useWalletStore.setState(actions)

onUserChange(actions.reset)
