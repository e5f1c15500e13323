import { ExternalLink, SquareTerminal } from "lucide-react"
import { useTranslation } from "react-i18next"
import { hostApi } from "../host/host-api.ts"
import { SidebarButton } from "./sidebar-buttons.tsx"

/** Opens the gateway's own web page in the system's browser. */
export function GatewayPageEntry({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("common")
  return (
    <SidebarButton
      icon={SquareTerminal}
      label={t("sidebar.brantlixPage")}
      collapsed={collapsed}
      end={<ExternalLink size={12} aria-hidden className="shrink-0 text-faint" />}
      data-testid="sidebar-open-dev-console"
      onClick={() =>
        openGatewayPage().catch(error => console.error("The Brantlix page could not be opened:", error))
      }
    />
  )
}

async function openGatewayPage() {
  const { success, url } = await hostApi.gateway.controlUi()
  if (!success || !url) throw new Error("The gateway returned no URL.")
  await window.desktopBridge?.openExternal(url)
}
