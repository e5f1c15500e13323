import { MessageSquarePlus } from "lucide-react"
import { Activity, useEffect } from "react"
import { useTranslation } from "react-i18next"
import { SidebarAccount } from "../../account/sidebar-account.tsx"
import { startNewChat } from "../../chat-view/start-new-chat.ts"
import { cx } from "../../ui/cx.ts"
import { HistoryList } from "../chat-list/history-list.tsx"
import { useAnnouncedQuestions } from "../chat-list/use-announced-questions.ts"
import { hostApi } from "../host/host-api.ts"
import { platform } from "../platform.ts"
import { useAgentsStore } from "../stores/agents.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { GatewayBanner } from "./gateway-banner.tsx"
import { GatewayPageEntry } from "./gateway-page-entry.tsx"
import { MacDragStrip } from "./mac-drag-strip.tsx"
import { SidebarButton } from "./sidebar-buttons.tsx"
import { SidebarFrame } from "./sidebar-frame.tsx"
import { SidebarHeader } from "./sidebar-header.tsx"
import { SidebarPages } from "./sidebar-pages.tsx"
import { UpdateShortcut } from "./update-shortcut.tsx"
import { useChatBootstrap } from "./use-chat-bootstrap.ts"

export function Sidebar() {
  const { t } = useTranslation("common")
  const collapsed = useSettingsStore(settings => settings.sidebarCollapsed)
  const devMode = useSettingsStore(settings => settings.devModeUnlocked)
  useChatBootstrap()
  useAnnouncedQuestions()
  useEffect(() => {
    // The history list shows the agents' names.
    useAgentsStore.getState().fetchAgents()
  }, [])
  useEffect(() => {
    if (platform() === "darwin") hostApi.window.syncTrafficLightPosition(collapsed).catch(() => {})
  }, [collapsed])

  return (
    <SidebarFrame>
      <MacDragStrip testId="mac-sidebar-chrome" />
      <div className="flex shrink-0 flex-col gap-px px-[9px] pt-[6px] pb-3">
        <SidebarHeader collapsed={collapsed} />
        <SidebarButton
          icon={MessageSquarePlus}
          label={t("sidebar.newChat")}
          collapsed={collapsed}
          end={<span className="text-[11px] text-faint">{platform() === "darwin" ? "⌘N" : "Ctrl N"}</span>}
          data-testid="sidebar-new-chat"
          onClick={() => startNewChat()}
          className="mt-[5px] mb-[4px] h-[30px]! border-line bg-surface font-medium text-ink hover:border-line-strong active:bg-hover"
        />
        <SidebarPages collapsed={collapsed} />
      </div>
      {/* Large text leaves little height. The whole sidebar scrolls rather than show less than a few chats. */}
      <div className={cx("flex-1", collapsed ? "min-h-0" : "min-h-[130px]")}>
        {/* The hidden list keeps its scroll position, and which parts are collapsed. */}
        <Activity mode={collapsed ? "hidden" : "visible"}>
          <HistoryList />
        </Activity>
      </div>
      <UpdateShortcut collapsed={collapsed} />
      <SidebarAccount collapsed={collapsed} />
      <GatewayBanner collapsed={collapsed} />
      {devMode && (
        <div className="shrink-0 px-[9px]">
          <GatewayPageEntry collapsed={collapsed} />
        </div>
      )}
    </SidebarFrame>
  )
}
