import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { isGatewayReady, isGatewayWarmingUp } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { cx } from "../../ui/cx.ts"
import { retryFailedAttachments } from "./attachments/pick-files.ts"
import { useDraft } from "./draft.ts"

/** Below the input: whether the gateway listens, and whether an answer is under way. */
export function StatusLine({ sending }: { sending: boolean }) {
  const { t } = useTranslation("chat")
  const hasFailed = useDraft(draft => draft.attachments.some(({ status }) => status === "error"))
  return (
    <div className="flex h-[26px] items-center px-2 text-[11px] text-faint">
      <GatewayLine />
      <span className="flex-1" />
      {hasFailed && (
        <button
          type="button"
          onClick={retryFailedAttachments}
          className="ml-4 shrink-0 rounded-sm text-accent hover:underline active:text-accent-press"
        >
          {t("composer.retryFailedAttachments")}
        </button>
      )}
      <span role="status" className="shrink-0">
        {sending && <Working label={`${t("executionGraph.thinkingLabel")}…`} />}
      </span>
    </div>
  )
}

function GatewayLine() {
  const { t } = useTranslation("chat")
  const status = useGatewayStore(gateway => gateway.status)
  const isConnected = isGatewayReady(status)
  const state = isGatewayWarmingUp(status) ? "starting" : status.state
  const text = t("composer.gatewayStatus", {
    state: isConnected ? t("composer.gatewayConnected") : state,
    port: status.port,
    pid: status.pid ? `| pid: ${status.pid}` : "",
  })
  return (
    <span className="flex min-w-0 items-center gap-1.5">
      <span
        aria-hidden
        className={cx("size-1.5 shrink-0 rounded-full", isConnected ? "bg-ok" : "bg-danger")}
      />
      <span className="truncate">{text}</span>
    </span>
  )
}

function Working({ label }: { label: string }) {
  // An animation has the window drawn 60 times a second, for as long as the agent works.
  const [lit, setLit] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setLit(dot => (dot + 1) % 3), 500)
    return () => clearInterval(timer)
  }, [])
  return (
    <span className="ml-4 flex items-center gap-1.5">
      <span aria-hidden className="flex gap-[3px]">
        {[0, 1, 2].map(dot => (
          <span key={dot} className={cx("size-1 rounded-full bg-accent", dot !== lit && "opacity-40")} />
        ))}
      </span>
      {label}
    </span>
  )
}
