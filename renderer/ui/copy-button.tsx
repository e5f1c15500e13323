import { Check, Copy } from "lucide-react"
import { useTranslation } from "react-i18next"
import { IconButton, type IconButtonProps } from "./icon-button.tsx"
import { useCopy } from "./use-copy.ts"

export interface CopyButtonProps extends Omit<IconButtonProps, "icon" | "label" | "onClick"> {
  text: string
}

export function CopyButton({ text, ...rest }: CopyButtonProps) {
  const { t } = useTranslation(["common", "chat"])
  const { copied, copy } = useCopy()
  return (
    <IconButton
      {...rest}
      icon={copied ? Check : Copy}
      label={copied ? t("chat:acp.copied") : t("common:actions.copy")}
      onClick={() => copy(text)}
    />
  )
}
