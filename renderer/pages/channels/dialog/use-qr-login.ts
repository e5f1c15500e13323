import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { withoutUndefined } from "../../../core/host/methods.ts"
import { getChannelDisplayName } from "../channel-names.ts"
import { reasonText } from "../reason-text.ts"
import type { FormDialogProps } from "./channel-form.ts"
import { startQrLogin } from "./qr-login.ts"
import { useAccountId } from "./use-account-id.ts"

/** The state of a login by QR code. */
export function useQrLogin({ open, form, onClose, onChannelSaved }: FormDialogProps) {
  const { t } = useTranslation("channels", { keyPrefix: "toast" })
  const { channelType, agentId } = form
  const account = useAccountId(form)
  const [code, setCode] = useState<string>()
  const [isStarting, setStarting] = useState(false)
  const cancelLogin = useRef(() => {})
  const name = getChannelDisplayName(channelType)

  useEffect(() => {
    if (open) return () => cancelLogin.current()
  }, [open])

  const showForm = () => {
    setCode(undefined)
    setStarting(false)
  }
  const connected = async (accountId = account.accountId) => {
    try {
      // WeChat's login has already saved the account in the main process. WhatsApp's has only linked the phone.
      if (channelType === "whatsapp") {
        await hostApi.channels.saveConfig(
          withoutUndefined({ channelType, config: { enabled: true }, accountId, agentId }),
        )
      }
      toast.success(t("qrConnected", { name }))
      onChannelSaved(accountId)
      onClose()
    } catch (error) {
      toast.error(t("configFailed", { error: errorMessage(error) }))
      showForm()
    }
  }

  return {
    account: {
      ...account,
      change: (text: string) => {
        // The code that is on its way would link an account with the previous id.
        if (isStarting) cancelLogin.current()
        showForm()
        account.change(text)
      },
    },
    code,
    isStarting,
    start: () => {
      if (isStarting || !account.check()) return
      cancelLogin.current()
      setStarting(true)
      cancelLogin.current = startQrLogin(
        { channelType, accountId: account.accountId, agentId },
        {
          code: image => {
            setCode(image)
            setStarting(false)
          },
          connected,
          failed: error => {
            toast.error(t("qrFailed", { name, error: reasonText(error) }))
            showForm()
          },
          notStarted: error => {
            toast.error(t("configFailed", { error: reasonText(errorMessage(error)) }))
            showForm()
          },
        },
      )
    },
  }
}
