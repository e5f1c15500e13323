import { Clock, MoreHorizontal, Pause, Play, Plus } from "lucide-react"
import { Badge } from "../../ui/badge.tsx"
import { Button } from "../../ui/button.tsx"
import { EmptyState } from "../../ui/empty-state.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { Skeleton } from "../../ui/skeleton.tsx"
import { Switch } from "../../ui/switch.tsx"
import { WidgetRow } from "./controls.tsx"

export function Badges() {
  return (
    <WidgetRow>
      <Badge>Stopped</Badge>
      <Badge tone="accent">New</Badge>
      <Badge tone="ok">Running</Badge>
      <Badge tone="warn">Getting ready</Badge>
      <Badge tone="danger">Failed</Badge>
    </WidgetRow>
  )
}

const tasks = [
  { name: "Morning brief", detail: "Every day at 08:00 · to Telegram", next: "in 3 h", on: true },
  { name: "Weekly report", detail: "Every Monday at 09:00", next: "paused", on: false },
]

export function Cards() {
  return (
    <div className="space-y-[10px]">
      {tasks.map(({ name, detail, next, on }) => (
        <article
          key={name}
          className="flex items-center gap-3 rounded-xl border border-line bg-surface p-3.5 text-[13px]"
        >
          <span
            className={`flex size-[30px] items-center justify-center rounded-lg ${on ? "bg-ok-soft text-ok" : "bg-hover text-faint"}`}
          >
            {on ? <Play size={15} /> : <Pause size={15} />}
          </span>
          <div className="min-w-0 flex-1">
            <h3 className="font-medium text-[14px]">{name}</h3>
            <p className="text-muted">{detail}</p>
          </div>
          <span className="text-faint">{next}</span>
          <Switch checked={on} onChange={() => {}} aria-label={name} />
          <IconButton icon={MoreHorizontal} label="More" small />
        </article>
      ))}
    </div>
  )
}

export function Skeletons() {
  return (
    <div className="space-y-2">
      <Skeleton className="h-4 w-1/3" />
      <Skeleton className="h-4 w-2/3" />
      <Skeleton className="h-16 w-full" />
    </div>
  )
}

export function EmptyStates() {
  return (
    <EmptyState
      icon={Clock}
      title="No tasks yet"
      action={
        <Button>
          <Plus size={15} /> New Task
        </Button>
      }
    >
      Let an agent work on a schedule and send you the result.
    </EmptyState>
  )
}
