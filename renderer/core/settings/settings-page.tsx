import { useEffect } from "react"
import { useTranslation } from "react-i18next"
import { useLocation, useParams } from "react-router"
import { Page } from "../layout/page.tsx"
import { sections } from "./sections.ts"

export function SettingsPage() {
  const { t } = useTranslation("settings")
  const { "*": wanted } = useParams()
  const { key } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same address, asked for again, leads there again.
  useEffect(() => {
    if (wanted) document.getElementById(`settings-${wanted}`)?.scrollIntoView()
  }, [wanted, key])

  return (
    <Page id="settings-page" title={t("title")} subtitle={t("subtitle")}>
      <div className="flex flex-col gap-6">
        {sections.map(({ id, component: Section }) => (
          <div key={id} id={`settings-${id}`} className="scroll-mt-3 empty:hidden">
            <Section />
          </div>
        ))}
      </div>
    </Page>
  )
}
