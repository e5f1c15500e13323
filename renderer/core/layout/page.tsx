import type { ReactNode } from "react"
import { cx } from "../../ui/cx.ts"

/** Heading and content stand in one line, whether there is a scroll bar or not. */
const column = "[scrollbar-gutter:stable_both-edges]"

interface PageProps {
  id?: string
  title: ReactNode
  subtitle?: string
  /** Stands at the right of the heading, usually the page's main button. */
  action?: ReactNode
  children: ReactNode
}

/** An ordinary page: its heading stays in place, the rest scrolls. */
export function Page({ id, title, subtitle, action, children }: PageProps) {
  return (
    <div id={id} className="flex h-full flex-col">
      <header className={cx(column, "shrink-0 overflow-y-hidden")}>
        <div className="mx-auto flex max-w-[762px] items-end justify-between gap-4 px-[24px] pt-[31px] pb-[6px]">
          <div className="min-w-0">
            <h1 className="font-semibold text-[20px] leading-7">{title}</h1>
            {subtitle && <p className="mt-[6px] text-muted">{subtitle}</p>}
          </div>
          {action}
        </div>
      </header>
      <div
        className={cx(
          column,
          "min-h-0 flex-1 overflow-y-auto [mask-image:linear-gradient(transparent,black_12px)]",
        )}
      >
        <div className="mx-auto max-w-[762px] px-[24px] pt-[12px] pb-8">{children}</div>
      </div>
    </div>
  )
}
