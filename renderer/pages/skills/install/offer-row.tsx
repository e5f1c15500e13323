import { useTranslation } from "react-i18next"
import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { Badge } from "../../../ui/badge.tsx"
import { OfferButton } from "./offer-button.tsx"
import { OfferIcon } from "./offer-icon.tsx"

interface OfferRowProps {
  offer: MarketplaceSkill
  installed?: SkillRecord
  onUninstall: (skill: SkillRecord) => void
}

/** A skill in the marketplace, which is called an offer here. */
export function OfferRow({ offer, ...rest }: OfferRowProps) {
  const { t } = useTranslation("skills")
  const { name, author, description, category, minTessroVersion, version, icon } = offer
  return (
    <li className="flex items-center gap-3 px-3.5 py-2.5">
      <OfferIcon icon={icon} />
      <div className="min-w-0 flex-1">
        <div className="flex items-baseline gap-1.5">
          <span className="min-w-0 truncate font-medium">{name}</span>
          {author && <span className="min-w-0 truncate text-[12px] text-faint">• {author}</span>}
        </div>
        {description && (
          <p title={description} className="truncate text-[13px] text-muted">
            {description}
          </p>
        )}
        {(category || minTessroVersion) && (
          <div className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-[12px] text-faint">
            {category && <Badge>{category}</Badge>}
            {minTessroVersion && t("marketplace.requiresVersion", { version: minTessroVersion })}
          </div>
        )}
      </div>
      <span className="max-w-[72px] shrink-0 truncate text-[12px] text-faint tabular-nums">
        {version && `v${version}`}
      </span>
      <OfferButton offer={offer} {...rest} />
    </li>
  )
}
