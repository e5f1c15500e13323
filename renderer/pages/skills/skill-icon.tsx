import { Package, Puzzle } from "lucide-react"
import { cx } from "../../ui/cx.ts"

/**
 * Skills without an icon of their own have these emoji. They are replaced by drawings, which look the same on every
 * system.
 */
const drawn = { "": Puzzle, "🧩": Puzzle, "📦": Package }

export function SkillIcon({ icon = "", large }: { icon?: string; large?: boolean }) {
  const text = icon.trim()
  const Icon = text in drawn ? drawn[text as keyof typeof drawn] : undefined
  return (
    <span
      aria-hidden
      className={cx(
        "grid shrink-0 place-items-center overflow-hidden rounded-lg bg-hover leading-none whitespace-nowrap text-muted",
        large ? "size-[36px] text-[18px]" : "size-[30px] text-[16px]",
      )}
    >
      {Icon ? <Icon size={large ? 18 : 16} /> : text}
    </span>
  )
}
