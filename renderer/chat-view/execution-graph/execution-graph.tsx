import { ChevronDown, ChevronRight, Workflow } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { Virtualizer } from "virtua"
import type { RunRecord } from "../../chat-state/types.ts"
import { cx } from "../../ui/cx.ts"
import { WorkingDots } from "../../ui/working-dots.tsx"
import { type RunStatus, runStatusOf } from "./run-status.ts"
import { RunStatusLine } from "./run-status-line.tsx"
import { ExecutionStepRow } from "./step-row.tsx"
import type { ExecutionStep } from "./steps.ts"

export interface ExecutionGraphProps {
  agentLabel: string
  steps: readonly ExecutionStep[]
  /** Whether the run is still going on. */
  active: boolean
  suppressThinking?: boolean
  /** If undefined, the graph opens when the run starts, folds when it ends, and the user can change that. */
  expanded?: boolean
  onExpandedChange?: (expanded: boolean) => void
  runtimeState?: RunRecord | null
  onOpenEvidence?: (path: string) => void
}

const headingStyle =
  "flex h-[25px] max-w-full items-center gap-1.5 rounded-sm text-[12px] text-faint hover:text-ink"

/** The steps that led to the agent's reply. Folded, they are a single line. */
export function ExecutionGraph({ expanded, onExpandedChange, ...graph }: ExecutionGraphProps) {
  const { t } = useTranslation("chat")
  const { active, steps, runtimeState } = graph
  const [isOpen, setOpen] = useState(active)
  const [wasActive, setWasActive] = useState(active)
  if (active !== wasActive) {
    setWasActive(active)
    setOpen(active)
  }
  const change = (open: boolean) => {
    setOpen(open)
    onExpandedChange?.(open)
  }
  const status = runStatusOf(runtimeState, t)

  if (expanded ?? isOpen) return <OpenGraph {...graph} status={status} onCollapse={() => change(false)} />
  const toolCount = steps.filter(({ kind }) => kind === "tool").length
  return (
    <button type="button" aria-expanded={false} onClick={() => change(true)} className={headingStyle}>
      <ChevronRight size={13} aria-hidden className="shrink-0" />
      <span className="truncate">
        {status?.label ??
          `${t("acp.toolGroupSummary", { count: toolCount })} · ${t("executionGraph.processSummary", { count: steps.length - toolCount })}`}
      </span>
    </button>
  )
}

interface OpenGraphProps extends Omit<ExecutionGraphProps, "expanded" | "onExpandedChange"> {
  status: RunStatus | undefined
  onCollapse: () => void
}

function OpenGraph({ status, onCollapse, ...graph }: OpenGraphProps) {
  const { t } = useTranslation("chat")
  const { agentLabel, active, suppressThinking = false } = graph
  return (
    <div className="text-[12px]">
      <button
        type="button"
        aria-expanded
        aria-label={t("executionGraph.collapseAction")}
        title={t("executionGraph.collapseAction")}
        onClick={onCollapse}
        className={headingStyle}
      >
        <ChevronDown size={13} aria-hidden className="shrink-0" />
        <span className="truncate">{t("executionGraph.title")}</span>
      </button>
      <p className="flex items-center gap-2 pl-2 text-muted">
        <Workflow size={13} aria-hidden className="shrink-0 text-faint" />
        <span className="truncate">{t("executionGraph.agentRun", { agent: agentLabel })}</span>
      </p>
      <StepList steps={graph.steps} isGrowing={active} />
      {status && (
        <RunStatusLine
          status={status}
          evidence={graph.runtimeState?.completionEvidence}
          onOpenEvidence={graph.onOpenEvidence}
        />
      )}
      {active && !suppressThinking && !status && (
        <p className="flex items-center gap-2 py-[3px] pl-4 text-faint">
          {t("executionGraph.thinkingLabel")}
          <WorkingDots />
        </p>
      )}
    </div>
  )
}

/**
 * The steps as a virtual list, since a run can have thousands. Its height is limited, and more so while it grows: the
 * last steps are enough then.
 */
function StepList({ steps, isGrowing }: { steps: readonly ExecutionStep[]; isGrowing: boolean }) {
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
  const [toggle] = useState(() => (id: string) => setOpen(ids => ids.symmetricDifference(new Set([id]))))
  const frame = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)

  // biome-ignore lint/correctness/useExhaustiveDependencies: `steps.length` scrolls to each new step.
  useEffect(() => {
    const { current } = frame
    if (isGrowing && isAtEnd.current && current) current.scrollTop = current.scrollHeight
  }, [steps.length, isGrowing])

  return (
    <div
      ref={frame}
      onScroll={({ currentTarget: { scrollHeight, clientHeight, scrollTop } }) => {
        isAtEnd.current = scrollHeight - clientHeight - scrollTop < 8
      }}
      className={cx("overflow-y-auto pl-2", isGrowing ? "max-h-[120px]" : "max-h-[216px]")}
    >
      <Virtualizer data={steps} itemSize={24}>
        {step => <ExecutionStepRow key={step.id} step={step} open={open.has(step.id)} onToggle={toggle} />}
      </Virtualizer>
    </div>
  )
}
