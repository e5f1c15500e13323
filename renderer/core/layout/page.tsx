import type { ReactNode } from "react"

interface PageProps {
  id?: string
  title: string
  subtitle?: string
  /** Stands at the right of the heading, usually the page's main button. */
  action?: ReactNode
  children: ReactNode
}

/** An ordinary page: its heading stays in place, the rest scrolls. */
export function Page({ id, title, subtitle, action, children }: PageProps) {
  return (
    <div id={id} className="flex h-full flex-col">
      <header className="mx-auto flex w-full max-w-[762px] shrink-0 items-end justify-between gap-4 px-6 pt-[30px] pb-5">
        <div className="min-w-0">
          <h1 className="font-semibold text-[20px] leading-7">{title}</h1>
          {subtitle && <p className="mt-1.5 text-muted">{subtitle}</p>}
        </div>
        {action}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges]">
        <div className="mx-auto max-w-[762px] px-6 pb-8">{children}</div>
      </div>
    </div>
  )
}
