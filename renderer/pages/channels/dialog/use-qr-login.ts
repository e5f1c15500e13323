import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { given } from "../../../core/host/methods.ts"
import { getChannelDisplayName } from "../names.ts"
import { reasonText } from "../reason-text.ts"
import type { FormDialogProps } from "./channel-form.ts"
import { startQrLogin } from "./qr-login.ts"
import { useAccountId } from "./use-account-id.ts"

/** A login by code, as the dialog shows it. */
export function useQrLogin({ open, form, onClose, onChannelSaved }: FormDialogProps) {
  const { t } = useTranslation("channels", { keyPrefix: "toast" })
  const { channelType, agentId } = form
  const account = useAccountId(form)
  const [code, setCode] = useState<string>()
  const [isStarting, setStarting] = useState(false)
  const giveUp = useRef(() => {})
  const name = getChannelDisplayName(channelType)

  useEffect(() => {
    if (open) return () => giveUp.current()
  }, [open])

  const showForm = () => {
    setCode(undefined)
    setStarting(false)
  }
  const connected = async (accountId = account.accountId) => {
    try {
      // The main process knows WeChat's account by now, that of WhatsApp is only linked.
      if (channelType === "whatsapp") {
        await hostApi.channels.saveConfig(
          given({ channelType, config: { enabled: true }, accountId, agentId }),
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
        // The code would link the account of the name before.
        if (isStarting) giveUp.current()
        showForm()
        account.change(text)
      },
    },
    code,
    isStarting,
    start: () => {
      if (isStarting || !account.check()) return
      giveUp.current()
      setStarting(true)
      giveUp.current = startQrLogin(
        { channelType, accountId: account.accountId, agentId },
        {
          code: image => {
            setCode(image)
            setStarting(false)
          },
          connected,
          refused: error => {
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
