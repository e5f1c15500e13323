import { useState } from "react"
import { hostApi } from "../../../core/host/host-api.ts"
import { type ChannelType, metaOf } from "../catalog.ts"
import type { ChannelForm, FormDialogProps } from "./channel-form.ts"
import { QrLoginDialog } from "./qr-login-dialog.tsx"
import { TokenDialog } from "./token-dialog.tsx"
import { TypePicker } from "./type-picker.tsx"

interface ChannelConfigDialogProps extends Omit<FormDialogProps, "form"> {
  /** Undefined to have the user choose a messenger first. */
  form?: ChannelForm
  configuredTypes?: readonly string[]
}

/** Adds or changes one account of a messenger. */
export function ChannelConfigDialog({ form, configuredTypes = [], ...rest }: ChannelConfigDialogProps) {
  const [chosen, setChosen] = useState(form)
  const choose = async (channelType: ChannelType) => {
    const isConfigured = configuredTypes.includes(channelType)
    const stored = isConfigured && (await hostApi.channels.formValues(channelType).catch(() => undefined))
    setChosen({ channelType, ...(stored && { initialConfigValues: stored.values }) })
  }
  if (!chosen) return <TypePicker {...rest} configuredTypes={configuredTypes} onChoose={choose} />
  const FormDialog = metaOf(chosen.channelType).connectionType === "qr" ? QrLoginDialog : TokenDialog
  return <FormDialog {...rest} form={chosen} />
}
