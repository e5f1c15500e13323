import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { deepEqual } from "../../../core/deep-equal.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { withoutUndefined } from "../../../core/host/methods.ts"
import { metaOf } from "../catalog.ts"
import { getChannelDisplayName } from "../channel-names.ts"
import type { ConfigValues, FormDialogProps } from "./channel-form.ts"
import { type CheckResult, resultOf } from "./check-result.ts"
import { useAccountId } from "./use-account-id.ts"

/** The state of the form for an account's credentials: checks and saves them. */
export function useTokenForm({ open, form, onClose, onChannelSaved }: FormDialogProps) {
  const { t } = useTranslation("channels", { keyPrefix: "toast" })
  const { channelType, agentId, initialConfigValues = {} } = form
  const { configFields } = metaOf(channelType)
  const account = useAccountId(form)
  const [values, setValues] = useState(initialConfigValues)
  const [result, setResult] = useState<CheckResult>()
  const [work, setWork] = useState<"validating" | "saving">()

  const isOpen = useRef(open)
  useEffect(() => {
    isOpen.current = open
  }, [open])

  const config = Object.fromEntries(Object.entries(values).map(([key, value]) => [key, value.trim()]))
  const isComplete =
    configFields.every(({ key, required }) => !required || config[key]) &&
    (!account.isEditable || account.typed.trim() !== "")
  // The main process has no check for Feishu. For other messengers without a check, it returns a warning.
  const canValidate = channelType !== "feishu"

  const check = async () => {
    setResult(undefined)
    const response = await hostApi.channels
      .validateCredentials(channelType, config)
      .then(resultOf, error => ({ valid: false, errors: [errorMessage(error)], warnings: [] }))
    setResult(response)
    return response.valid
  }

  const saveAndClose = async (accountId?: string) => {
    const { warning } = await hostApi.channels.saveConfig(
      withoutUndefined({ channelType, config, accountId, agentId }),
    )
    if (warning) toast.warning(warning)
    const name = getChannelDisplayName(channelType)
    toast.success(t("channelSaved", { name }))
    toast.info(t("channelConnecting", { name }))
    onChannelSaved(accountId)
    onClose()
  }

  return {
    account,
    values,
    result,
    work,
    isComplete,
    canValidate,
    isChanged: !deepEqual(values, initialConfigValues) || account.typed !== (form.accountId ?? ""),
    change: (fields: ConfigValues) => {
      setValues(now => ({ ...now, ...fields }))
      // The result was about the previous values.
      setResult(undefined)
    },
    validate: async () => {
      setWork("validating")
      await check()
      setWork(undefined)
    },
    save: async () => {
      if (work || !isComplete || !account.check()) return
      setWork("saving")
      try {
        const isRight = !canValidate || (await check())
        // The user may have closed the dialog during the check to cancel.
        if (isRight && isOpen.current) await saveAndClose(account.accountId)
      } catch (error) {
        toast.error(t("configFailed", { error: errorMessage(error) }))
      }
      setWork(undefined)
    },
  }
}
