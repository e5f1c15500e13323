import { RefreshCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { cx } from "../../../ui/cx.ts"
import { WorkingButton } from "../../../ui/working-button.tsx"
import { getChannelDisplayName } from "../channel-names.ts"
import { AccountIdInput } from "./account-id-input.tsx"
import type { FormDialogProps } from "./channel-form.ts"
import { FormFrame } from "./form-frame.tsx"
import { HowToConnect } from "./how-to-connect.tsx"
import { useQrLogin } from "./use-qr-login.ts"

/** Connects messengers that a phone links by scanning a QR code. */
export function QrLoginDialog(props: FormDialogProps) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  const { open, form, onClose } = props
  const login = useQrLogin(props)
  const name = getChannelDisplayName(form.channelType)
  return (
    <FormFrame
      open={open}
      form={form}
      onClose={onClose}
      footer={
        !login.code && (
          <WorkingButton work={login.isStarting && t("generatingQR")} onClick={login.start}>
            {t("generateQRCode")}
          </WorkingButton>
        )
      }
    >
      {login.code ? (
        <div className="flex flex-col items-center gap-4 py-3">
          <img
            src={login.code}
            alt={t("scanQR", { name })}
            width={256}
            height={256}
            // Faded until the new code arrives: this one may no longer work.
            className={cx("rounded-lg bg-white outline outline-line", login.isStarting && "opacity-30")}
          />
          <p>{t("scanQR", { name })}</p>
          <Button variant="outline" busy={login.isStarting} onClick={login.start}>
            <RefreshCw size={14} aria-hidden />
            {t("refreshCode")}
          </Button>
        </div>
      ) : (
        <div className="space-y-4">
          <HowToConnect channelType={form.channelType} />
          <AccountIdInput field={login.account} />
        </div>
      )}
    </FormFrame>
  )
}
