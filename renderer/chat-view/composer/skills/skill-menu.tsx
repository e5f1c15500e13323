import { Search } from "lucide-react"
import { type KeyboardEvent, useId, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { Virtualizer, type VirtualizerHandle } from "virtua"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { translateSkillDescription } from "../../../core/skill-description.ts"
import { Input } from "../../../ui/input.tsx"
import { menuItem, menuLabel } from "../../../ui/menu-style.ts"
import { Tooltip } from "../../../ui/tooltip.tsx"
import { useCurrentAgentName } from "../../current-agent.ts"
import { useComposerSkills } from "./composer-skills.ts"

interface SkillMenuProps {
  onChoose: (skill: QuickAccessSkill) => void
  onLeave: () => void
}

/** The skills of the current agent. The search field keeps the focus while the arrow keys move through the list. */
export function SkillMenu({ onChoose, onLeave }: SkillMenuProps) {
  const { t } = useTranslation("chat")
  const { skills, isLoading, error } = useComposerSkills()
  const agent = useCurrentAgentName()
  const listId = useId()
  const list = useRef<VirtualizerHandle>(null)
  const [search, setSearch] = useState("")
  const [current, setCurrent] = useState(0)

  const words = search.trim().toLowerCase()
  // The aliases contain names with spaces: "Rewrite letter" is "/Rewrite-letter" here.
  const found = skills.filter(({ name, aliases = [], description, sourceLabel }) =>
    [name, ...aliases, translateSkillDescription(description), sourceLabel].some(text =>
      text.toLowerCase().includes(words),
    ),
  )
  const rowId = (index: number) => `${listId}-${index}`
  const moveTo = (index: number) => {
    const next = Math.max(0, Math.min(found.length - 1, index))
    setCurrent(next)
    list.current?.scrollToIndex(next, { align: "nearest" })
  }
  const handleKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    // Radix would pass Escape to the tooltip beside the list instead.
    if (event.key === "Escape") onLeave()
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const chosen = found[current]
    if (!step && event.key !== "Enter") return
    event.preventDefault()
    if (step) moveTo(current + step)
    else if (chosen) onChoose(chosen)
  }

  const note = error ?? t(isLoading ? "composer.skillLoading" : "composer.skillEmpty")
  return (
    <>
      <Input
        icon={Search}
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={found[current] && rowId(current)}
        aria-label={t("composer.skillSearchPlaceholder")}
        placeholder={t("composer.skillSearchPlaceholder")}
        value={search}
        onChange={event => {
          setSearch(event.target.value)
          setCurrent(0)
        }}
        onKeyDown={handleKey}
        className="mb-0.5 shrink-0"
      />
      <div className={menuLabel}>{t("composer.skillPickerTitle", { agent })}</div>
      <div id={listId} role="listbox" className="min-h-0 overflow-y-auto overflow-x-hidden">
        <Virtualizer ref={list} data={found} itemSize={28}>
          {(skill, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the keys.
            // biome-ignore lint/a11y/useFocusableInteractive: see above.
            <div
              key={skill.name}
              id={rowId(index)}
              role="option"
              aria-selected={index === current}
              aria-setsize={found.length}
              aria-posinset={index + 1}
              data-highlighted={index === current || undefined}
              onPointerMove={() => setCurrent(index)}
              onClick={() => onChoose(skill)}
              className={menuItem}
            >
              <span className="min-w-0 flex-1 truncate">/{skill.name}</span>
              <span className="text-[11px] text-faint">{skill.sourceLabel}</span>
              {index === current && skill.description && (
                <Tooltip side="right" open label={translateSkillDescription(skill.description)}>
                  {/* The tooltip's anchor is as wide as the menu, whose scroll bar must stay in view. */}
                  <span className="pointer-events-none absolute inset-y-0 left-0 w-[295px]" />
                </Tooltip>
              )}
            </div>
          )}
        </Virtualizer>
      </div>
      {!found.length && (
        <p role="status" className="px-2 py-1.5 text-muted wrap-anywhere">
          {note}
        </p>
      )}
    </>
  )
}
