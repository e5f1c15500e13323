import { useTranslation } from "react-i18next"
import { useHasOpenQuestion } from "../../core/chat-list/use-has-open-question.ts"
import { gatewayFailure, isGatewayReady, isGatewayWarmingUp } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { rendererExtensions } from "../../extensions/registry.ts"
import { cx } from "../../ui/cx.ts"
import { WorkingDots } from "../../ui/working-dots.tsx"
import { retryFailedAttachments } from "./attachments/pick-files.ts"
import { hasFailedAttachment, useDraft } from "./draft.ts"

interface StatusLineProps {
  sending: boolean
  /** Whether the message will be sent later, since it can't be sent yet. */
  isWaiting: boolean
}

/** The line below the input: the gateway's state, and whether the agent is working or waits for the user's answer. */
export function StatusLine({ sending, isWaiting }: StatusLineProps) {
  const { t } = useTranslation("chat")
  const isAsked = useHasOpenQuestion()
  const hasFailed = useDraft(hasFailedAttachment)
  return (
    <div className="flex min-h-[26px] items-center px-2 text-[11px] text-faint">
      <GatewayLine />
      <ExtensionStatus />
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
        {isWaiting && <span className="ml-4 text-ink">{t("composer.sentLater")}</span>}
        {sending && !isWaiting && (isAsked ? <OpenQuestion /> : <Working />)}
      </span>
    </div>
  )
}

const OpenQuestion = () => (
  <span className="ml-4 font-medium text-warn">{useTranslation("common").t("sidebar.waitsForYou")}</span>
)

const Working = () => (
  <span className="ml-4 flex items-center gap-1.5">
    <span className="flex text-accent">
      <WorkingDots />
    </span>
    {useTranslation("chat").t("executionGraph.thinkingLabel")}…
  </span>
)

function ExtensionStatus() {
  const gatewayStatus = useGatewayStore(gateway => gateway.status)
  return rendererExtensions.getChatComposerStatusComponents().map((Status, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the components have no name, and their order stays.
    <span key={index} className="ml-4 shrink-0">
      <Status gatewayStatus={gatewayStatus} />
    </span>
  ))
}

function GatewayLine() {
  const { t } = useTranslation("chat")
  const status = useGatewayStore(gateway => gateway.status)
  const isConnected = isGatewayReady(status)
  // The first status can take a while: the application may still be backing up the files of an older version.
  const isKnown = useGatewayStore(gateway => gateway.isInitialized)
  const state = !isKnown || isGatewayWarmingUp(status) ? "starting" : status.state
  const text = t("composer.gatewayStatus", {
    state: isConnected ? t("composer.gatewayConnected") : state,
    port: status.port,
    pid: status.pid ? `| pid: ${status.pid}` : "",
  })
  const failure = useGatewayStore(gatewayFailure)
  return (
    <span className="flex min-w-0 items-center gap-1.5" title={failure}>
      <span
        aria-hidden
        className={cx(
          "size-1.5 shrink-0 rounded-full",
          isConnected ? "bg-ok" : "bg-danger",
          failure && "mt-[9px] self-start",
        )}
      />
      {/* Several lines, since the reason often ends with what to do about it. */}
      <span className={failure ? "line-clamp-6 py-1" : "truncate"}>
        {text}
        {failure && <span className="text-danger"> | {failure}</span>}
      </span>
    </span>
  )
}
