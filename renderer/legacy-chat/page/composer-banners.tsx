import { CircleAlert, MessageCircleQuestion, TriangleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { RechargeButton } from "../../account/wallet/recharge-button.tsx"
import { chatErrorText, isCreditError } from "../../chat-state/credit-errors.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { admissionText } from "../../chat-view/admission-text.ts"
import { Banner } from "../../chat-view/page/banner.tsx"
import { findAdmission } from "../../chat-view/runs.ts"
import { useHasOpenQuestion } from "../../core/chat-list/use-has-open-question.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { RunRecovery } from "./run-recovery.tsx"

const showOtherPage = () => useSettingsStore.getState().setChatRuntime("acp")

/** What is above the composer: errors, open questions, and the state of the latest message at the gateway. */
export function ComposerBanners() {
  const { t } = useTranslation("chat")
  const error = useChatStore(chat => chat.error)
  const runError = useChatStore(chat => chat.runError)
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const { clearError } = useChatStore.getState()
  return (
    <>
      <div className="flex flex-col gap-2 not-empty:pb-2">
        {runError && (
          <Banner
            data-testid="chat-run-error"
            icon={TriangleAlert}
            tone="danger"
            title={t("runError.title")}
            message={translateMessage(chatErrorText(runError, sessionKey))}
          >
            {isCreditError(runError, sessionKey) && <RechargeButton />}
          </Banner>
        )}
        <RunRecovery />
        <OpenQuestion />
        {error && (
          <Banner
            data-testid="chat-error"
            icon={CircleAlert}
            tone="danger"
            title={translateMessage(chatErrorText(error, sessionKey))}
            onDismiss={clearError}
          >
            {isCreditError(error, sessionKey) && <RechargeButton />}
          </Banner>
        )}
      </div>
      <div className="flex min-h-[22px] flex-wrap items-center justify-between gap-x-4 px-2 text-[11px] text-faint">
        <span data-testid="chat-runs-freely" className="min-w-0">
          {t("legacyChat.commandsRunFreely")}
          {" · "}
          {/* Most users come here through the button of an error, and know no way back. */}
          <button type="button" className="underline hover:text-ink" onClick={showOtherPage}>
            {t("legacyChat.askFirst")}
          </button>
        </span>
        <AdmissionLine />
      </div>
    </>
  )
}

/**
 * A permission question of the other page, the only one that can answer it. Here, the agent would seem to work forever.
 */
function OpenQuestion() {
  const { t } = useTranslation("common")
  if (!useHasOpenQuestion()) return null
  return (
    <Banner
      data-testid="chat-open-question"
      icon={MessageCircleQuestion}
      tone="warn"
      title={t("sidebar.waitsForYou")}
    >
      <Button size="sm" variant="outline" onClick={showOtherPage}>
        {t("actions.show")}
      </Button>
    </Banner>
  )
}

function AdmissionLine() {
  const { t } = useTranslation("chat")
  const admission = useChatStore(chat => findAdmission(chat.admissions, chat.currentSessionKey))
  if (!admission) return null
  return (
    <span
      role="status"
      data-testid="chat-admission-state"
      title={admission.waitReason && translateMessage(admission.waitReason)}
      // A long reason takes up only the remaining space, so that nothing moves when it appears and disappears.
      className={cx("truncate text-muted", admission.waitReason ? "flex-1 text-end" : "max-w-full shrink-0")}
    >
      {admission.reason === "queued_behind_active_work"
        ? t("admission.queuedBehindActiveWork")
        : admissionText(admission, t)}
    </span>
  )
}
