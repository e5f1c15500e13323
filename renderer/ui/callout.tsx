import { CircleAlert, CircleCheck, Info, TriangleAlert } from "lucide-react"
import type { ReactNode } from "react"
import { cx } from "./cx.ts"

const tones = {
  info: { icon: Info, box: "bg-accent-soft", ink: "text-accent" },
  ok: { icon: CircleCheck, box: "bg-ok-soft", ink: "text-ok" },
  warn: { icon: TriangleAlert, box: "bg-warn-soft", ink: "text-warn" },
  danger: { icon: CircleAlert, box: "bg-danger-soft", ink: "text-danger" },
}

export interface CalloutProps {
  tone: keyof typeof tones
  title: ReactNode
  children?: ReactNode
  /** Buttons. */
  action?: ReactNode
  className?: string
  "data-testid"?: string
}

/** A message within a page or dialog, about the state of something. */
export function Callout({ tone, title, children, action, className, ...rest }: CalloutProps) {
  const { icon: Icon, box, ink } = tones[tone]
  return (
    <div
      {...rest}
      role={tone === "danger" ? "alert" : "status"}
      className={cx("flex items-start gap-2 rounded-lg px-3 py-2 text-[13px]", box, className)}
    >
      <Icon size={15} aria-hidden className={cx("mt-[3px] shrink-0", ink)} />
      <div className="min-w-0 flex-1 text-pretty wrap-anywhere">
        <div className={cx("font-medium", ink)}>{title}</div>
        {children}
      </div>
      {action}
    </div>
  )
}
