/*
 * Shows what the user needs to complete a payment, with the button that leads back to the amount.
 * For a bank transfer that is an image from the account's store. For the other methods it is a QR
 * code, which follows the order in the wallet store from waiting to a URL or an error. Nothing
 * here creates the order: these components only read its state.
 */
import { QRCodeSVG } from "qrcode.react"
import { formatThousands } from "../../core/format.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { ignoreDoubleClick } from "../../ui/ignore-double-click.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { useWalletStore } from "./wallet-store.ts"

/** As high as the step before, so that the dialog doesn't move. */
const frame = "flex min-h-[211px] flex-col items-center justify-center"

export function PaymentStep() {
  const method = useWalletStore(wallet => wallet.tabActive)
  const amount = useWalletStore(wallet => wallet.customInput)
  const hasFailed = useWalletStore(wallet => wallet.orderError !== null)
  const transferImage = usePlatformApiKeyStore(account => account.transferImage)
  // A transfer returns early because it depends on neither the pay code nor the order's state.
  if (method === "Transfer") {
    return (
      <div className={frame}>
        <img
          data-testid="recharge-transfer-account-image"
          src={transferImage}
          alt="对公转账收款信息"
          className="max-h-[60vh] rounded-lg"
        />
      </div>
    )
  }
  // After an error the hint turns invisible but keeps its space, so the lines around it don't
  // move.
  return (
    <div className={frame}>
      <PayCode />
      <p className={cx("mt-3", hasFailed && "invisible")}>
        请使用{method === "Alipay" ? "支付宝" : "微信"}扫一扫完成支付
      </p>
      <p className="text-[13px] text-muted">充值金额：¥{formatThousands(amount)}</p>
    </div>
  )
}

function PayCode() {
  // The URL takes precedence over an error. With neither, the order counts as still being created.
  const url = useWalletStore(wallet => wallet.payCodeUrl)
  const error = useWalletStore(wallet => wallet.orderError)
  return (
    <div className="flex size-[156px] items-center justify-center rounded-lg border border-line text-[13px]">
      {url ? (
        // Dark on white in the dark theme, too: not every phone reads an inverted QR code.
        <QRCodeSVG value={url} level="H" size={154} marginSize={3} className="rounded-lg" />
      ) : error ? (
        <p role="alert" className="max-h-full overflow-y-auto p-3 text-center text-danger wrap-anywhere">
          {error}
        </p>
      ) : (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner />
          订单生成中…
        </p>
      )}
    </div>
  )
}

/**
 * This button takes the place of `BuyLine` in the same footer, so the second half of a double
 * click there can land here and would leave the payment at once.
 */
export const LeavePaymentButton = () => (
  <Button
    variant="outline"
    data-testid="recharge-back"
    onClick={ignoreDoubleClick(useWalletStore.getState().backFromBuy)}
  >
    返 回
  </Button>
)
