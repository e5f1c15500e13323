import { type ReactNode, useId } from "react"

export function PageSection({ title, children }: { title: string; children: ReactNode }) {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId}>
      <h2 id={headingId} className="mb-2 text-[13px] font-medium text-muted">
        {title}
      </h2>
      {children}
    </section>
  )
}
