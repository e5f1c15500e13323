import type { ComponentProps, ComponentType, ReactElement, ReactNode } from "react"
import { useMatch, useNavigate } from "react-router"
import { cx } from "../../ui/cx.ts"
import { Tooltip } from "../../ui/tooltip.tsx"

const shape =
  "flex h-[28px] w-full shrink-0 items-center gap-[8px] rounded-lg border text-[13px] -outline-offset-1"
const quiet = "border-transparent text-muted hover:bg-hover hover:text-ink active:bg-press"

interface EntryProps {
  icon: ComponentType<{ size?: number; className?: string; "aria-hidden"?: boolean }>
  label: string
  collapsed: boolean
}

interface NavItemProps extends EntryProps {
  to: string
  testId: string
}

/** A link that is highlighted while its page, or a path below it, is open. */
export function SidebarNavItem({ to, testId, ...entry }: NavItemProps) {
  const navigate = useNavigate()
  const isOpen = useMatch(`${to}/*`) !== null
  const link = (
    // biome-ignore lint/a11y/useSemanticElements: the browser shows the URL of a real link in a bubble.
    <button
      type="button"
      role="link"
      aria-current={isOpen ? "page" : undefined}
      onClick={() => navigate(to)}
      data-testid={testId}
      aria-label={entry.collapsed ? entry.label : undefined}
      className={cx(
        shape,
        quiet,
        padding(entry.collapsed),
        "aria-[current]:bg-hover aria-[current]:font-medium aria-[current]:text-ink",
      )}
    >
      <Content {...entry} />
    </button>
  )
  return <WithTooltip {...entry}>{link}</WithTooltip>
}

interface SidebarButtonProps extends EntryProps, Omit<ComponentProps<"button">, "children"> {
  /** Shown at the end of the entry, but only in the expanded sidebar. */
  end?: ReactNode
  /** Replaces the classes for the usual colours. */
  className?: string
}

export function SidebarButton({ icon, label, collapsed, end, className, ...rest }: SidebarButtonProps) {
  return (
    <WithTooltip label={label} collapsed={collapsed}>
      <button
        {...rest}
        type="button"
        aria-label={collapsed ? label : undefined}
        className={cx(shape, className ?? quiet, padding(collapsed))}
      >
        <Content icon={icon} label={label} collapsed={collapsed} />
        {!collapsed && end}
      </button>
    </WithTooltip>
  )
}

const padding = (collapsed: boolean) => (collapsed ? "justify-center" : "px-[8px]")

function Content({ icon: Icon, label, collapsed }: EntryProps) {
  return (
    <>
      <Icon size={16} aria-hidden className="shrink-0" />
      {!collapsed && <span className="min-w-0 flex-1 truncate text-left">{label}</span>}
    </>
  )
}

/** Shows the entry's name as a tooltip in the collapsed sidebar, which has only icons. */
function WithTooltip({ label, collapsed, children }: Omit<EntryProps, "icon"> & { children: ReactElement }) {
  return collapsed ? (
    <Tooltip isName side="right" label={label}>
      {children}
    </Tooltip>
  ) : (
    children
  )
}
