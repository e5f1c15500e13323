import { Download } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { Button } from "../../ui/button.tsx"
import { FilterButton } from "../../ui/filter-button.tsx"
import { SearchInput } from "../../ui/search-input.tsx"
import { isMarketplaceOpen, useHostFacts } from "./host-facts.ts"
import type { SkillFilter } from "./shown-skills.ts"

interface SkillsToolbarProps {
  skills: readonly SkillRecord[]
  query: string
  onQuery: (query: string) => void
  filter: SkillFilter
  onFilter: (filter: SkillFilter) => void
  onInstall: () => void
}

export function SkillsToolbar({ skills, query, onQuery, filter, onFilter, onInstall }: SkillsToolbarProps) {
  const { t } = useTranslation("skills")
  const canInstall = useHostFacts(isMarketplaceOpen)
  const enabled = skills.filter(skill => skill.enabled).length
  return (
    <div className="mb-[14px] flex flex-wrap items-center gap-2">
      <SearchInput
        value={query}
        onChange={onQuery}
        placeholder={t("search")}
        className="max-w-[245px] flex-[1_1_150px]"
      />
      <FilterButton
        data-testid="skills-filter-enabled"
        chosen={filter === "enabled"}
        onChange={chosen => onFilter(chosen ? "enabled" : "all")}
      >
        {t("filter.enabledList", { count: enabled })}
      </FilterButton>
      <FilterButton
        data-testid="skills-filter-disabled"
        chosen={filter === "disabled"}
        onChange={chosen => onFilter(chosen ? "disabled" : "all")}
      >
        {t("filter.disabledList", { count: skills.length - enabled })}
      </FilterButton>
      {canInstall && (
        <Button className="ml-auto" onClick={onInstall}>
          <Download size={15} aria-hidden />
          {t("actions.installSkill")}
        </Button>
      )}
    </div>
  )
}
