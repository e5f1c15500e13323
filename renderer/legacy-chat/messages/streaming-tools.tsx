import { Check, Wrench, X } from "lucide-react"
import type { StreamingToolRecord } from "../../chat-state/types.ts"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"

const tones = { running: "text-muted", completed: "text-ok", error: "text-danger" }

/** The tools that run while a reply is being written. */
export const StreamingToolStatusBar = ({ tools }: { tools: readonly StreamingToolRecord[] }) => (
  <div data-testid="chat-streaming-tool-status-bar" className="flex flex-col gap-1">
    {tools.map(({ toolCallId, id, name, status, durationMs, summary }) => {
      const duration = formatDuration(durationMs)
      return (
        <div
          key={toolCallId || id || name}
          className="flex min-w-0 items-center gap-2 rounded-lg border border-line bg-surface px-2.5 py-1 text-[12px]"
        >
          <span className={cx("flex shrink-0", tones[status])}>
            {status === "running" ? <Spinner /> : status === "error" ? <X size={13} /> : <Check size={13} />}
          </span>
          <Wrench size={13} aria-hidden className="shrink-0 text-faint" />
          <span className="shrink-0 font-mono">{name}</span>
          {duration && <span className="shrink-0 text-faint">{summary ? `(${duration})` : duration}</span>}
          {summary && <span className="min-w-0 truncate text-muted">{summary}</span>}
        </div>
      )
    })}
  </div>
)

function formatDuration(ms = 0): string {
  if (!ms || !Number.isFinite(ms)) return ""
  return ms < 1000 ? `${Math.round(ms)}ms` : `${(ms / 1000).toFixed(1)}s`
}
