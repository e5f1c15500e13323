import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { useSkillsStore } from "../../../core/stores/skills.ts"
import { Callout } from "../../../ui/callout.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { problemText } from "../problem-text.ts"
import { findInstalled } from "./find-installed.ts"
import { OfferRow } from "./offer-row.tsx"

interface OffersProps {
  query: string
  onUninstall: (skill: SkillRecord) => void
}

/** Shows the results of a search in the marketplace. */
export function Offers({ query, onUninstall }: OffersProps) {
  const { t } = useTranslation("skills", { keyPrefix: "marketplace" })
  const { skills, searchResults, searching, searchError } = useSkillsStore()
  return (
    <>
      {searchError && <Callout tone="danger" title={problemText(searchError)} className="mb-3" />}
      {searching && (
        <p role="status" className="flex items-center justify-center gap-2 py-10 text-[13px] text-muted">
          <Spinner />
          {t("searchingLumarix")}
        </p>
      )}
      {!searching && searchResults.length > 0 && (
        <ul className="divide-y divide-line rounded-xl border border-line">
          {searchResults.map(offer => (
            <OfferRow
              key={offer.slug}
              offer={offer}
              installed={findInstalled(skills, offer)}
              onUninstall={onUninstall}
            />
          ))}
        </ul>
      )}
      {!searching && !searchResults.length && !searchError && (
        <p className="py-10 text-center text-[13px] text-muted">
          {t(query.trim() ? "noResults" : "emptyPrompt")}
        </p>
      )}
    </>
  )
}
