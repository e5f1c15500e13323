import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { CopyReplyButton } from "../../chat-view/transcript/copy-reply-button.tsx"
import type { TurnTiming } from "../session/types.ts"
import type { AcpAssistantTurn } from "../timeline/group-turns.ts"
import { formatSeconds } from "./format-duration.ts"
import { PromptFailure } from "./prompt-failure.tsx"
import { turnCopyText } from "./turn-copy-text.ts"

interface TurnFooterProps {
  turn: AcpAssistantTurn
  timing?: TurnTiming
  /** Why the turn failed or was interrupted. */
  failure?: string
  /** Whether the agent wrote something that can be copied. */
  hasText: boolean
  /** Whether the pointer is anywhere in the turn. */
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
        <CopyReplyButton
          data-testid="acp-assistant-copy"
          text={() => turnCopyText(turn.items)}
          isShown={isHovered}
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
