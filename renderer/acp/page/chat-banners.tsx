import { FolderX, TriangleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { RechargeButton } from "../../account/wallet/recharge-button.tsx"
import { isCreditError } from "../../chat-state/credit-errors.ts"
import { hasRuntime } from "../../chat-view/chat-runtimes.ts"
import { Banner } from "../../chat-view/page/banner.tsx"
import { chooseWorkspace } from "../../chat-view/page/choose-workspace.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { Button } from "../../ui/button.tsx"
import { promptAt } from "../session/prompt-outbox.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { hasLoadFailed, isUnanswered } from "./load-chat.ts"

export function WorkspaceUnavailableBanner({ path, readOnly }: { path: string; readOnly: boolean }) {
  const { t } = useTranslation("chat")
  return (
    <Banner
      data-testid="workspace-unavailable-banner"
      icon={FolderX}
      tone="warn"
      title={t("workspace.unavailable.title")}
      message={
        readOnly
          ? t("workspace.unavailable.boundDescription", { path })
          : t("workspace.unavailable.description", { path })
      }
    >
      {!readOnly && (
        <Button size="sm" variant="outline" onClick={chooseWorkspace}>
          {t("workspace.unavailable.chooseAction")}
        </Button>
      )}
    </Banner>
  )
}

/**
 * Shows the chat's last error. A failed load counts as a failed prompt if the prompt caused it: a new chat is loaded
 * only for its first prompt, and the next prompt retries a failed load.
 */
export function AcpErrorBanner({ sessionKey, isNew }: { sessionKey: string; isNew: boolean }) {
  const { t } = useTranslation(["chat", "settings"])
  const error = useAcpSessionStore(acp => (acp.timeline.sessionId === sessionKey ? acp.error : null))
  const isPromptFailure = useAcpSessionStore(
    () => isNew || !hasLoadFailed(sessionKey) || promptAt(sessionKey, "returned") !== undefined,
  )
  const isAsNew = useAcpSessionStore(() => isUnanswered(sessionKey))
  const clearError = useAcpSessionStore(session => session.clearError)
  if (!error || (isAsNew && !isPromptFailure)) return null
  return (
    <Banner
      data-testid="acp-error-banner"
      icon={TriangleAlert}
      tone="danger"
      title={isPromptFailure ? t("acp.promptFailed") : t("acp.loadFailed")}
      message={translateMessage(error)}
      onDismiss={clearError}
    >
      {isCreditError(error, sessionKey) && <RechargeButton />}
      {hasRuntime("legacy") && (
        <>
          <Button
            size="sm"
            variant="outline"
            onClick={() => useSettingsStore.getState().setChatRuntime("legacy")}
          >
            {t("settings:chatRuntime.legacy")}
          </Button>
          <span className="self-center text-[12px] text-muted">{t("legacyChat.commandsRunFreely")}</span>
        </>
      )}
    </Banner>
  )
}
