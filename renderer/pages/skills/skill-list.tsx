import { Puzzle } from "lucide-react"
import { useDeferredValue, useMemo } from "react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { EmptyState } from "../../ui/empty-state.tsx"
import { type SkillFilter, shownSkills } from "./shown-skills.ts"
import { SkillRow } from "./skill-row.tsx"
import { useFocusAfterRemoval } from "./use-focus-after-removal.ts"
import { useGrowingRows } from "./use-growing-rows.ts"
import { useRowClicks } from "./use-row-clicks.ts"

interface SkillListProps {
  skills: readonly SkillRecord[]
  query: string
  filter: SkillFilter
  onOpen: (skill: SkillRecord) => void
}

export function SkillList({ skills, query, filter, onOpen }: SkillListProps) {
  const { t } = useTranslation("skills")
  const shown = useMemo(() => shownSkills(skills, query, filter), [skills, query, filter])
  // Deferred, so that typing doesn't wait until the rows are rendered.
  const visibleSkills = useGrowingRows(useDeferredValue(shown))
  const focus = useFocusAfterRemoval(visibleSkills)
  const clicks = useRowClicks()
  if (!visibleSkills.length) {
    return <EmptyState icon={Puzzle} title={t(query ? "noSkillsSearch" : "noSkillsAvailable")} />
  }
  return (
    <ul
      {...focus}
      {...clicks}
      className="divide-y divide-line overflow-hidden rounded-xl border border-line bg-surface"
    >
      {visibleSkills.map(skill => (
        <SkillRow key={skill.id} skill={skill} onOpen={onOpen} />
      ))}
    </ul>
  )
}
