import type { ComponentProps } from "react"
import { useTranslation } from "react-i18next"
import { Dialog } from "../../../ui/dialog.tsx"
import { getChannelDisplayName } from "../channel-names.ts"
import { useMetaText } from "../use-meta-text.ts"
import type { ChannelForm } from "./channel-form.ts"

interface FormFrameProps extends Omit<ComponentProps<typeof Dialog>, "title" | "description"> {
  form: ChannelForm
}

/** The title, description and hint that the dialogs of all messengers share. */
export function FormFrame({ form, children, ...rest }: FormFrameProps) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  const { description } = useMetaText(form.channelType)
  const name = getChannelDisplayName(form.channelType)
  return (
    <Dialog
      {...rest}
      hasFixedTop
      title={t(form.initialConfigValues ? "updateTitle" : "configureTitle", { name })}
      description={form.initialConfigValues ? t("existingDesc") : description}
    >
      {form.initialConfigValues && <p className="mb-3 text-[13px] text-muted">{t("existingHint")}</p>}
      {children}
    </Dialog>
  )
}
