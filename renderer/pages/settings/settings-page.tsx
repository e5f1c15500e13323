import { useEffect } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { hostEvents } from "../../core/host/host-events.ts"
import { Page } from "../../core/layout/page.tsx"
import { sections } from "./sections.ts"
import { useSectionScroll } from "./use-section-scroll.ts"

export function SettingsPage() {
  const { t } = useTranslation("settings")
  useSectionScroll()
  useEffect(
    () => hostEvents.onBrantlixCliInstalled(path => toast.success(`brantlix CLI installed at ${path}`)),
    [],
  )

  return (
    <Page data-testid="settings-page" title={t("title")} subtitle={t("subtitle")}>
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
