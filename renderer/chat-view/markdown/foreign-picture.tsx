import { Image } from "lucide-react"
import { useTranslation } from "react-i18next"
import { shownHost } from "./shown-host.ts"
import { showAddress, webAddress } from "./wanted-addresses.ts"

/**
 * Stands in the place of a picture whose address the agent wrote. Asking for it would tell the host there whatever
 * the address holds, so that is up to the user.
 */
export function ForeignPicture({ address }: { address: string }) {
  const { t } = useTranslation("chat")
  const url = webAddress(address)
  if (!url) return null
  return (
    <button
      type="button"
      data-testid="foreign-picture"
      title={url.href}
      onClick={() => showAddress(address)}
      className="my-0.5 inline-flex h-[28px] max-w-full items-center gap-2 rounded-lg border border-line px-2.5 align-middle text-[13px] text-muted hover:border-line-strong hover:bg-hover hover:text-ink"
    >
      <Image size={14} aria-hidden className="shrink-0" />
      <span className="truncate">{t("picture.showFrom", { host: shownHost(url) })}</span>
    </button>
  )
}
