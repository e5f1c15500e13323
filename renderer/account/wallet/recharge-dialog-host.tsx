import { useState } from "react"
import { lazyComponent } from "../../files/lazy-load.tsx"
import { useWalletStore } from "./wallet-store.ts"

const RechargeDialog = lazyComponent(() => import("./recharge-dialog.tsx"))

/** The dialog can be opened from several places. After that it stays mounted, so that it can fade out. */
export function RechargeDialogHost() {
  const isOpen = useWalletStore(wallet => wallet.dialogOpen)
  const [wasOpen, setWasOpen] = useState(false)
  if (isOpen && !wasOpen) setWasOpen(true)
  return wasOpen && <RechargeDialog />
}
