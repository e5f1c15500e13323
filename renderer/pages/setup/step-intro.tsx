import type { LucideIcon } from "lucide-react"
import type { ReactNode } from "react"

interface StepIntroProps {
  icon: LucideIcon
  title: string
  text: string
}

/** The first row of a step's card, which says what the step is about. */
export const StepIntro = ({ icon: Icon, title, text }: StepIntroProps) => (
  <div className="flex items-start gap-[12px] p-[14px]">
    <span className="flex size-[40px] shrink-0 items-center justify-center rounded-lg bg-accent-soft text-accent">
      <Icon size={20} aria-hidden />
    </span>
    <div className="min-w-0">
      <h2 className="font-medium">{title}</h2>
      <p className="mt-0.5 max-w-[410px] text-pretty text-[13px] text-muted">{text}</p>
    </div>
  </div>
)

/** As wide as the icon in the first row, so that the texts of all rows are aligned. */
export const IconColumn = ({ children }: { children: ReactNode }) => (
  <span aria-hidden className="flex w-[40px] shrink-0 justify-center">
    {children}
  </span>
)
