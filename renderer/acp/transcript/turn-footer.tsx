import { Check, Copy } from "lucide-react"
import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { useCopy } from "../../ui/use-copy.ts"
import type { TurnTiming } from "../session/types.ts"
import type { AcpAssistantTurn } from "../timeline/turns.ts"
import { PromptFailure } from "./prompt-failure.tsx"
import { formatSeconds } from "./seconds.ts"
import { turnCopyText } from "./turn-copy-text.ts"

interface TurnFooterProps {
  turn: AcpAssistantTurn
  timing?: TurnTiming
  /** Why the turn did not come to its end. */
  failure?: string
  /** The agent wrote something that can be copied. */
  hasText: boolean
  /** The pointer is somewhere in the turn. */
  isHovered: boolean
}

export function TurnFooter({ turn, timing, failure, hasText, isHovered }: TurnFooterProps) {
  return (
    <div className="flex min-h-[20px] items-center justify-between gap-3 text-[12px] text-faint">
      {failure !== undefined ? (
        <PromptFailure messageId={turn.userMessageId ?? ""} error={failure} />
      ) : timing ? (
        <AcpTurnTimer timing={timing} />
      ) : (
        <span />
      )}
      {hasText && (
        <AcpCopyButton
          text={() => turnCopyText(turn.items)}
          className={cx("focus-visible:opacity-100", !isHovered && "opacity-0")}
        />
      )}
    </div>
  )
}

function AcpTurnTimer({ timing }: { timing: TurnTiming }) {
  const { t, i18n } = useTranslation("chat")
  const { status, startedAtMs = 0, durationMs = 0 } = timing
  const isRunning = status === "running"
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!isRunning) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  const duration = formatSeconds(isRunning ? now - startedAtMs : durationMs, i18n.language)
  return (
    <span data-testid="acp-turn-duration" className="truncate tabular-nums">
      {isRunning ? t("acp.turnElapsed", { duration }) : t("acp.turnDuration", { duration })}
    </span>
  )
}

function AcpCopyButton({ text, className }: { text: () => string; className?: string }) {
  const { t } = useTranslation("chat")
  const { copied, copy } = useCopy()
  const Icon = copied ? Check : Copy
  return (
    <button
      type="button"
      data-testid="acp-assistant-copy"
      onClick={() => copy(text())}
      className={cx("flex shrink-0 items-center gap-1.5 rounded-sm hover:text-ink", className)}
    >
      <Icon size={13} aria-hidden />
      {copied ? t("acp.copied") : t("acp.copy")}
    </button>
  )
}
