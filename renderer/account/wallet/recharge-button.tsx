/*
 * Renders a button that calls the wallet store's `openDialog` and looks busy until the dialog
 * opens or the wallet is reset.
 */
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { useWalletStore } from "./wallet-store.ts"

/** For errors about missing credit. */
export function RechargeButton() {
  const { t } = useTranslation("chat")
  const isPreparing = useWalletStore(wallet => wallet.preparingDialog)
  return (
    <Button size="sm" busy={isPreparing} onClick={useWalletStore.getState().openDialog}>
      {t("acp.recharge")}
    </Button>
  )
}
