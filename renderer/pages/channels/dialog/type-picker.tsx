import { useTranslation } from "react-i18next"
import { Badge } from "../../../ui/badge.tsx"
import { Dialog } from "../../../ui/dialog.tsx"
import { type ChannelType, getPrimaryChannelTypes, metaOf } from "../catalog.ts"
import { ChannelOffer, ChannelOffers } from "../channel-offer.tsx"

interface TypePickerProps {
  open: boolean
  configuredTypes: readonly string[]
  onChoose: (channelType: ChannelType) => void
  onClose: () => void
}

export function TypePicker({ open, configuredTypes, onChoose, onClose }: TypePickerProps) {
  const { t } = useTranslation("channels")
  return (
    <Dialog open={open} onClose={onClose} title={t("dialog.addTitle")} description={t("dialog.selectDesc")}>
      <ChannelOffers>
        {getPrimaryChannelTypes().map(type => (
          <ChannelOffer key={type} channelType={type} onChoose={() => onChoose(type)}>
            <Badge>{t(metaOf(type).connectionType === "qr" ? "dialog.qrCode" : "dialog.token")}</Badge>
            {configuredTypes.includes(type) && <Badge tone="ok">{t("configuredBadge")}</Badge>}
          </ChannelOffer>
        ))}
      </ChannelOffers>
    </Dialog>
  )
}
