import { type ReactNode, useEffect, useRef } from "react"
import { announce } from "../../ui/announce.ts"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"

/** Keeps heading and content aligned, with or without a scroll bar. */
const column = "[scrollbar-gutter:stable_both-edges]"

interface PageProps {
  "data-testid"?: string
  /** Whether to show only a spinner, without heading and content. */
  isLoading?: boolean
  title: ReactNode
  /** Shows the state of the whole page, beside the title. */
  badge?: ReactNode
  subtitle?: ReactNode
  /** Shown to the right of the heading: usually the page's main button. */
  action?: ReactNode
  children: ReactNode
}

/** An ordinary page. Its heading stays in place while the content scrolls, but in a very low window both scroll. */
export function Page({ title, badge, subtitle, action, isLoading, children, ...rest }: PageProps) {
  if (isLoading) {
    return (
      <div {...rest} className="flex h-full items-center justify-center">
        <span className="animate-fade-in-late">
          <Spinner className="block size-6! text-muted" />
        </span>
      </div>
    )
  }
  return (
    <div {...rest} className={cx(column, "flex h-full flex-col flat:block flat:overflow-y-auto")}>
      <header className={cx(column, "shrink-0 overflow-y-hidden flat:overflow-visible")}>
        <div className="mx-auto flex max-w-[762px] flex-wrap items-end justify-between gap-x-4 gap-y-3 px-[24px] pt-[31px] pb-[6px]">
          <PageHeading title={title} badge={badge} subtitle={subtitle} />
          {action}
        </div>
      </header>
      <div
        className={cx(
          column,
          // `relative` contains the invisible elements of widgets. Otherwise, they would make the window scroll.
          "relative min-h-0 flex-1 overflow-y-auto [mask-image:linear-gradient(transparent,black_12px)] flat:overflow-visible flat:[mask-image:none]",
        )}
      >
        <div className="mx-auto max-w-[762px] px-[24px] pt-[12px] pb-8">{children}</div>
      </div>
    </div>
  )
}

/** Exported for pages that need the whole width. In a narrow window, the buttons beside the heading wrap below it. */
export function PageHeading({ title, badge, subtitle }: Pick<PageProps, "title" | "badge" | "subtitle">) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => announce(heading.current!.textContent), [])
  return (
    <div className="min-w-0 flex-1 basis-[260px]">
      <div className="flex items-center gap-2.5">
        <h1 ref={heading} className="font-semibold text-[20px] leading-7">
          {title}
        </h1>
        {badge}
      </div>
      {subtitle && <p className="mt-[6px] text-pretty text-muted">{subtitle}</p>}
    </div>
  )
}
