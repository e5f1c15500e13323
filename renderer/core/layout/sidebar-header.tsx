import { PanelLeftClose, PanelLeftOpen } from "lucide-react"
import { useTranslation } from "react-i18next"
import icon from "../../../resources/icons/icon.svg"
import { cx } from "../../ui/cx.ts"
import { useShownChat } from "../chat-list/use-shown-chat.ts"
import { WaitingMark } from "../chat-list/waiting-mark.tsx"
import { useSettingsStore } from "../stores/settings.ts"

export function SidebarHeader({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("common")
  const setSidebarCollapsed = useSettingsStore(settings => settings.setSidebarCollapsed)
  const shownChat = useShownChat()
  const Icon = collapsed ? PanelLeftOpen : PanelLeftClose
  return (
    <div
      className={cx(
        "relative flex h-[32px] shrink-0 items-center",
        collapsed ? "justify-center" : "-mr-[3px] pl-[5px]",
      )}
    >
      {!collapsed && (
        <>
          <img src={icon} alt="Tessro" className="size-[19px]" />
          <span aria-hidden className="ml-[7px] flex-1 truncate font-semibold">
            Tessro
          </span>
        </>
      )}
      <button
        type="button"
        data-testid="sidebar-collapse-toggle"
        aria-label={collapsed ? t("sidebar.expand") : t("sidebar.collapse")}
        aria-expanded={!collapsed}
        onClick={() => setSidebarCollapsed(!collapsed)}
        className="flex size-[32px] items-center justify-center rounded-lg text-faint -outline-offset-2 [app-region:no-drag] hover:bg-hover hover:text-ink active:bg-press"
      >
        <Icon size={16} aria-hidden />
      </button>
      {collapsed && (
        <span className="absolute top-[6px] right-[14px]">
          <WaitingMark includesChat={key => key !== shownChat} />
        </span>
      )}
    </div>
  )
}
