import type { LucideIcon } from "lucide-react"
import type { ReactNode } from "react"

export interface EmptyStateProps {
  icon: LucideIcon
  title: string
  children?: ReactNode
  /** What the user can do about it, usually a button. */
  action?: ReactNode
}

export function EmptyState({ icon: Icon, title, children, action }: EmptyStateProps) {
  return (
    <div className="flex flex-col items-center px-6 py-12 text-center wrap-anywhere">
      <span className="mb-3 flex size-[36px] items-center justify-center rounded-xl bg-hover text-muted">
        <Icon size={18} aria-hidden />
      </span>
      <h2 className="font-medium text-balance">{title}</h2>
      {children && <p className="mt-1 max-w-96 text-balance text-[13px] text-muted">{children}</p>}
      {action && <div className="mt-4 flex gap-2">{action}</div>}
    </div>
  )
}
