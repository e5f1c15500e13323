import { FolderX, TriangleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { chatPages } from "../../chat-view/chat-pages.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { Button } from "../../ui/button.tsx"
import { useAcpSessionStore } from "../session/store.ts"
import { Banner } from "./banner.tsx"
import { chooseWorkspace } from "./choose-workspace.ts"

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

/** The agent's own words for a session that was never answered: no news in an empty chat. */
const neverSent = "reply was never sent"

export function AcpErrorBanner({ hasPrompted }: { hasPrompted: boolean }) {
  const { t } = useTranslation(["chat", "settings"])
  const error = useAcpSessionStore(session => session.error)
  const isEmpty = useAcpSessionStore(session => session.timeline.itemOrder.length === 0)
  const clearError = useAcpSessionStore(session => session.clearError)
  if (!error || (isEmpty && !hasPrompted && error.includes(neverSent))) return null
  return (
    <Banner
      data-testid="acp-error-banner"
      icon={TriangleAlert}
      tone="danger"
      title={hasPrompted ? t("acp.promptFailed") : t("acp.loadFailed")}
      message={error}
      onDismiss={clearError}
    >
      {"legacy" in chatPages && (
        <Button
          size="sm"
          variant="outline"
          onClick={() => useSettingsStore.getState().setChatRuntime("legacy")}
        >
          {t("settings:chatRuntime.legacy")}
        </Button>
      )}
    </Banner>
  )
}
