import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { Button } from "../../../ui/button.tsx"
import { SearchInput } from "../../../ui/search-input.tsx"
import { SideSheet } from "../../../ui/side-sheet.tsx"
import { Offers } from "./offers.tsx"
import { useOffers } from "./use-offers.ts"

interface InstallSheetProps {
  open: boolean
  onClose: () => void
  onUninstall: (skill: SkillRecord) => void
}

/** The marketplace, from which the user installs skills. */
export function InstallSheet({ open, onClose, onUninstall }: InstallSheetProps) {
  const { t } = useTranslation("skills")
  const { query, setQuery } = useOffers(open)
  return (
    <SideSheet
      roomy
      open={open}
      onClose={onClose}
      data-testid="skills-install-sheet"
      title={t("marketplace.installDialogTitle")}
      description={t("marketplace.installDialogSubtitle")}
    >
      <div className="sticky -top-3 z-10 -mt-3 flex gap-2 bg-surface pt-3 pb-3">
        <SearchInput value={query} onChange={setQuery} placeholder={t("searchMarketplace")} />
        {/* Disabled, since there is only one marketplace to choose from. */}
        <Button variant="outline" disabled className="font-normal!">
          {t("marketplace.sourceLabel")}: {t("marketplace.sourceLumarix")}
        </Button>
      </div>
      <Offers query={query} onUninstall={onUninstall} />
    </SideSheet>
  )
}
