import { type ReactNode, useId } from "react"

export interface SectionProps {
  title: ReactNode
  description?: ReactNode
  /** Shown at the end of the heading, usually a button. */
  action?: ReactNode
  /** Rows. */
  children: ReactNode
  "data-testid"?: string
}

/** A heading with a card of rows below it. */
export function Section({ title, description, action, children, ...rest }: SectionProps) {
  const headingId = useId()
  return (
    <section {...rest} aria-labelledby={headingId}>
      <div className="mb-2 flex items-end justify-between gap-4">
        <div className="min-w-0">
          <h2 id={headingId} className="text-[13px] font-medium text-muted">
            {title}
          </h2>
          {description && <p className="mt-0.5 text-[13px] text-muted">{description}</p>}
        </div>
        {action}
      </div>
      <div className="divide-y divide-line rounded-xl border border-line bg-surface">{children}</div>
    </section>
  )
}

export interface RowProps {
  label: ReactNode
  description?: ReactNode
  /** Renders the controls, which get the label's id for their accessible name. */
  children: (labelId: string) => ReactNode
}

/** A label with its controls. */
export function Row({ label, description, children }: RowProps) {
  const id = useId()
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 p-3.5">
      {/* A long text wraps before its controls do. */}
      <div className="min-w-0 flex-1 basis-[200px]">
        <div id={id} className="font-medium">
          {label}
        </div>
        {description && <div className="mt-0.5 text-pretty text-[13px] text-muted">{description}</div>}
      </div>
      {children(id)}
    </div>
  )
}
