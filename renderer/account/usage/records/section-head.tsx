/*
 * Renders a title beside toggle buttons, one for each entry of datePresets, and keeps no state:
 * the parent passes the chosen preset and learns of a new choice through onPreset.
 */
import { useTranslation } from "react-i18next"
import { ToggleButtons } from "../../../ui/toggle-buttons.tsx"
import { type DatePreset, datePresets } from "./date-range.ts"

interface SectionHeadProps {
  title: string
  preset: DatePreset
  onPreset: (preset: DatePreset) => void
}

/** The heading of lists, with the choice of their date range. */
export function SectionHead({ title, preset, onPreset }: SectionHeadProps) {
  // Labels are looked up under consume.datePreset plus the preset's value, so a new preset needs a
  // translation there.
  const { t } = useTranslation("dashboard")
  return (
    <div className="mb-[10px] flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <h2 className="text-[13px] font-medium text-muted">{title}</h2>
      <ToggleButtons
        aria-label={title}
        value={preset}
        onChange={onPreset}
        options={datePresets.map(value => ({ value, label: t(`consume.datePreset.${value}`) }))}
      />
    </div>
  )
}
