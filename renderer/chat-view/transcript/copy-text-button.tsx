import { Check, Copy } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { useCopy } from "../../ui/use-copy.ts"

interface CopyTextButtonProps {
  text: () => string
  /** The pointer is where the text stands. By keyboard the button can always be reached. */
  isShown: boolean
  "data-testid"?: string
}

/** Copies what the agent wrote. */
export function CopyTextButton({ text, isShown, ...rest }: CopyTextButtonProps) {
  const { t } = useTranslation("chat")
  const { copied, copy } = useCopy()
  const Icon = copied ? Check : Copy
  return (
    <button
      {...rest}
      type="button"
      onClick={() => copy(text())}
      className={cx(
        "flex shrink-0 items-center gap-1.5 rounded-sm hover:text-ink focus-visible:opacity-100",
        !isShown && "opacity-0",
      )}
    >
      <Icon size={13} aria-hidden />
      {copied ? t("acp.copied") : t("acp.copy")}
    </button>
  )
}
