import { useTranslation } from "react-i18next"
import { Page } from "../layout/page.tsx"
import { GatewaySection } from "./gateway-section.tsx"
import { GeneralSection } from "./general-section.tsx"

export function SettingsPage() {
  const { t } = useTranslation("settings")
  return (
    <Page id="settings-page" title={t("title")} subtitle={t("subtitle")}>
      <div className="flex flex-col gap-6">
        <GeneralSection />
        <GatewaySection />
      </div>
    </Page>
  )
}
