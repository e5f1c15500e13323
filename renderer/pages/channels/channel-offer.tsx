import { Plus } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { Badge } from "../../ui/badge.tsx"
import { type ChannelType, metaOf } from "./catalog.ts"
import { ChannelIcon } from "./channel-icon.tsx"
import { getChannelDisplayName } from "./channel-names.ts"
import { useMetaText } from "./use-meta-text.ts"

interface ChannelOfferProps {
  channelType: ChannelType
  /** Further badges. */
  children?: ReactNode
  onChoose: () => void
}

/** A button for a messenger that can be connected. */
export function ChannelOffer({ channelType, children, onChoose }: ChannelOfferProps) {
  const { t } = useTranslation("channels")
  return (
    <button
      type="button"
      onClick={onChoose}
      className="flex w-full items-center gap-[12px] py-[6px] pr-[10px] pl-[14px] text-left transition-colors -outline-offset-2 first:rounded-t-xl last:rounded-b-xl hover:bg-hover active:bg-press"
    >
      <span className="flex w-[22px] shrink-0 justify-center text-muted">
        <ChannelIcon channelType={channelType} size={22} />
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2 font-medium">
          {getChannelDisplayName(channelType)}
          {metaOf(channelType).isPlugin && <Badge>{t("pluginBadge")}</Badge>}
          {children}
        </span>
        <span className="block text-pretty text-[13px] text-muted">
          {useMetaText(channelType).description}
        </span>
      </span>
      <span className="flex size-[28px] shrink-0 items-center justify-center text-faint">
        <Plus size={16} aria-hidden />
      </span>
    </button>
  )
}

/** The frame around a list of offers. */
export const ChannelOffers = ({ children }: { children: ReactNode }) => (
  <div className="divide-y divide-line rounded-xl border border-line bg-surface">{children}</div>
)
