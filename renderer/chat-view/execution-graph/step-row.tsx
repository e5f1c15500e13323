import {
  Check,
  ChevronDown,
  ChevronRight,
  CircleDashed,
  ExternalLink,
  type LucideIcon,
  MessageSquareText,
  Sparkles,
  Wrench,
  X,
} from "lucide-react"
import { memo } from "react"
import { useTranslation } from "react-i18next"
import { hostApi } from "../../core/host/host-api.ts"
import { isWebUrl } from "../../core/is-web-url.ts"
import { Badge } from "../../ui/badge.tsx"
import { cx } from "../../ui/cx.ts"
import { WorkingDots } from "../../ui/working-dots.tsx"
import type { ExecutionStep } from "./steps.ts"

const kindIcons = { tool: Wrench, thinking: Sparkles, message: MessageSquareText }
const statusIcons: Record<ExecutionStep["status"], LucideIcon> = {
  completed: Check,
  error: X,
  running: CircleDashed,
}
const statusTones = { completed: "neutral", running: "accent", error: "danger" } as const

/**
 * Translated names of tools. The gateway reports its pauses ("wait") and fallback models ("ask") like calls of tools.
 */
const toolLabelKeys = new Map<string, "imageGenerateLabel" | "waitLabel" | "standInLabel">([
  ["image_generate", "imageGenerateLabel"],
  ["wait", "waitLabel"],
  ["ask", "standInLabel"],
])

interface StepRowProps {
  step: ExecutionStep
  open: boolean
  onToggle: (id: string) => void
}

/**
 * One step of the graph. Tool calls and the system's own steps always show their name, other steps show their text
 * instead, until they are opened.
 */
export const ExecutionStepRow = memo(({ step, open, onToggle }: StepRowProps) => {
  const { kind, depth, detail } = step
  const isWork = kind === "tool" || kind === "system"
  const Icon = kind === "system" ? statusIcons[step.status] : kindIcons[kind]
  const content = (
    <>
      {(isWork || open || !detail) && <StepHeader step={step} open={open} />}
      {!isWork && !open && detail && (
        <span className="line-clamp-2 min-w-0 flex-1 wrap-anywhere text-muted">{detail}</span>
      )}
    </>
  )
  return (
    <div
      className="relative py-[3px] text-[12px]"
      style={{ marginLeft: (depth - 1) * 24 + (kind === "system" ? 0 : 8) }}
    >
      <span aria-hidden className="absolute -top-[3px] left-[6px] h-[6px] w-px bg-line-strong" />
      {depth > 1 && (
        <span aria-hidden className="absolute top-[12px] -left-[12px] h-px w-[10px] bg-line-strong" />
      )}
      <div className="flex min-w-0 items-start gap-2">
        <Icon
          size={13}
          aria-hidden
          className={cx("mt-[2.5px] shrink-0", step.status === "error" ? "text-danger" : "text-faint")}
        />
        {detail ? (
          <button
            type="button"
            aria-expanded={open}
            onClick={() => onToggle(step.id)}
            className="group flex min-w-0 flex-1 items-start gap-2 rounded-sm text-start hover:text-ink"
          >
            {content}
            <Chevron open={open} />
          </button>
        ) : (
          <div className="flex min-w-0 flex-1 items-start gap-2">{content}</div>
        )}
        {step.url && <UrlLink url={step.url} />}
      </div>
      {open && detail && <StepDetail text={detail} isCode={isWork} />}
    </div>
  )
})

const Chevron = ({ open }: { open: boolean }) => {
  const Icon = open ? ChevronDown : ChevronRight
  return <Icon size={13} aria-hidden className="mt-[2.5px] shrink-0 text-faint group-hover:text-ink" />
}

function StepHeader({ step, open }: { step: ExecutionStep; open: boolean }) {
  const { t } = useTranslation("chat")
  const { kind, status, label, detail, approvalResolution } = step
  const isWork = kind === "tool" || kind === "system"
  const isQuiet = isWork ? status === "completed" : false
  const isWorking = status === "running" && (kind === "tool" || kind === "thinking")
  const nameKey = kind === "thinking" ? "thinkingLabel" : toolLabelKeys.get(label)
  const name = nameKey ? t(`executionGraph.${nameKey}`) : label
  return (
    <span className="flex min-w-0 flex-1 items-center gap-2">
      <span className={cx("truncate text-muted", kind === "tool" && "font-mono")} title={name}>
        {name}
      </span>
      {isWork && !open && detail && (
        <span className="min-w-0 flex-1 truncate text-faint">{detail.replace(/\s+/g, " ")}</span>
      )}
      {approvalResolution && (
        <Badge tone={approvalResolution === "auto-allowed" ? "ok" : "danger"}>
          {approvalResolution === "auto-allowed"
            ? t("executionGraph.approvalAutoAllowed")
            : t("executionGraph.approvalAutoAllowFailed")}
        </Badge>
      )}
      {isWorking && <WorkingDots />}
      {!isWorking && !isQuiet && (
        <Badge tone={statusTones[status]}>{t(`taskPanel.stepStatus.${status}`)}</Badge>
      )}
      {step.depth > 1 && <Badge>{t("executionGraph.branchLabel")}</Badge>}
    </span>
  )
}

/** Opens the web page that a step has read, in the user's own browser. */
function UrlLink({ url }: { url: string }) {
  if (!isWebUrl(url)) return null
  const open = () =>
    hostApi.shell.openExternal(url).catch(error => console.warn("The URL could not be opened:", error))
  return (
    <button
      type="button"
      title={url}
      aria-label={url}
      onClick={open}
      className="mt-[2px] shrink-0 text-faint hover:text-accent"
    >
      <ExternalLink size={13} aria-hidden />
    </button>
  )
}

function StepDetail({ text, isCode }: { text: string; isCode: boolean }) {
  if (!isCode) return <p className="mt-1 ml-[21px] whitespace-pre-wrap wrap-anywhere text-muted">{text}</p>
  return (
    <pre className="mt-1 ml-[21px] max-h-[24rem] overflow-auto rounded-lg border border-line bg-canvas px-2.5 py-1.5 font-mono whitespace-pre-wrap wrap-anywhere text-muted">
      {indented(text)}
    </pre>
  )
}

function indented(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2)
  } catch {
    return text
  }
}
