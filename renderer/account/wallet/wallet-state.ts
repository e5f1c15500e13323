import { create } from "zustand"
import { type Price, priceOf, type RechargePackage } from "./price.ts"
import type { OrderOutcome, PaymentMethod } from "./wallet-requests.ts"

export interface WalletState {
  /** In coins. */
  balance: number
  balanceLoading: boolean
  hasLoadedBalance: boolean

  /** The dialog's data is loading. */
  preparingDialog: boolean
  dialogOpen: boolean
  /** The dialog shows the payment, no longer the amount. */
  buyFlag: boolean
  tabActive: PaymentMethod
  /** Coins per yuan. */
  ormiCoinRate: number | null
  /** In yuan. */
  minimumRecharge: number
  /** The platform's offers. */
  packageData: RechargePackage
  /** The amount to pay, in yuan, typed or chosen from the offers. */
  customInput: number | undefined

  orderLoading: boolean
  orderError: string | null
  /** The order that awaits its payment. */
  orderNo: string | null
  payCodeUrl: string | null
  orderResult: { type: OrderOutcome; message: string } | null
}

export const initialWallet: WalletState = {
  balance: 0,
  balanceLoading: false,
  hasLoadedBalance: false,
  preparingDialog: false,
  dialogOpen: false,
  buyFlag: false,
  tabActive: "WeChat",
  ormiCoinRate: null,
  minimumRecharge: 100,
  packageData: { price: 0, token: 0, packageOptions: [] },
  customInput: undefined,
  orderLoading: false,
  orderError: null,
  orderNo: null,
  payCodeUrl: null,
  orderResult: null,
}

/** The state of the wallet. `useWalletStore` adds the actions. */
export const walletStore = create<WalletState>()(() => initialWallet)
export const { getState: getWallet, setState: setWallet } = walletStore

export const canBuy = ({ customInput = 0, minimumRecharge }: WalletState): boolean =>
  customInput > 0 && customInput >= minimumRecharge

export const currentPrice = (wallet: WalletState): Price =>
  priceOf(wallet.customInput, wallet.packageData, wallet.ormiCoinRate)
