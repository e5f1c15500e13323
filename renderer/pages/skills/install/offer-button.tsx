import { RefreshCw, Trash2 } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { useSkillsStore } from "../../../core/stores/skills.ts"
import { Button } from "../../../ui/button.tsx"
import { installSkill } from "../skill-actions.ts"
import { canUninstall, skillSourceLabel } from "../skill-source.ts"
import { hasUpdate } from "./find-installed.ts"

interface OfferButtonProps {
  offer: MarketplaceSkill
  installed?: SkillRecord
  onUninstall: (skill: SkillRecord) => void
}

/** The same button installs, updates and uninstalls, so that it keeps the focus when a click changes its purpose. */
export function OfferButton({ offer, installed, onUninstall }: OfferButtonProps) {
  const { t } = useTranslation("skills")
  const isBusy = useSkillsStore(
    ({ installing }) => installing[offer.slug] || (installed && installing[installed.slug]),
  )
  // The skill is in a folder in which Tessro installs and removes nothing.
  if (installed && !canUninstall(installed)) {
    return <span className="text-[12px] text-faint">{skillSourceLabel(installed, t)}</span>
  }
  const isUpdate = installed && hasUpdate(installed, offer)
  const isRemoval = installed && !isUpdate
  const label = t(isRemoval ? "detail.uninstall" : isUpdate ? "marketplace.update" : "marketplace.install")
  return (
    <Button
      size="sm"
      variant={isUpdate ? "primary" : "outline"}
      busy={isBusy}
      aria-label={`${label}: ${offer.name}`}
      title={isRemoval ? label : undefined}
      className={isRemoval ? "text-danger!" : undefined}
      onClick={() => (isRemoval ? onUninstall(installed) : installSkill(offer))}
    >
      {isRemoval ? <Trash2 size={14} aria-hidden /> : label}
      {isUpdate && <RefreshCw size={13} aria-hidden className="order-first" />}
    </Button>
  )
}
