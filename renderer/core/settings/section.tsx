import { type ReactNode, useId } from "react"

/** A heading with a card of rows below it. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  const id = useId()
  return (
    <section aria-labelledby={id}>
      <h2 id={id} className="mb-2 font-medium text-[13px] text-muted">
        {title}
      </h2>
      <div className="divide-y divide-line rounded-xl border border-line bg-surface">{children}</div>
    </section>
  )
}

interface RowProps {
  label: string
  description?: ReactNode
  /** The controls; they get the id of the label, to be named by it. */
  children: (labelId: string) => ReactNode
}

export function Row({ label, description, children }: RowProps) {
  const id = useId()
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 p-3.5">
      <div className="min-w-0">
        <div id={id} className="font-medium">
          {label}
        </div>
        {description && <div className="mt-0.5 text-[13px] text-muted">{description}</div>}
      </div>
      {children(id)}
    </div>
  )
}
