import { useTranslation } from "react-i18next"
import { buildSettings } from "../../../common/build-settings.ts"
import { useUpdatesStore } from "../../core/stores/updates.ts"
import { LinkButton } from "../../ui/link-button.tsx"
import { Section } from "../../ui/section.tsx"
import { openWebPage } from "./providers/open-web-page.ts"

export function AboutSection() {
  const { t } = useTranslation("settings", { keyPrefix: "about" })
  const version = useUpdatesStore(updates => updates.currentVersion)
  const { websiteUrl } = buildSettings
  return (
    <Section title={t("title")}>
      <div className="flex flex-col items-start gap-0.5 p-3.5 text-[13px] text-muted">
        <p className="text-[14px] text-ink">
          <strong className="font-semibold">{t("appName")}</strong> - {t("tagline")}
        </p>
        <p>{t("basedOn")}</p>
        <p>{t("version", { version })}</p>
        {websiteUrl && (
          <LinkButton className="mt-1" onClick={() => openWebPage(websiteUrl)}>
            {t("docs")}
          </LinkButton>
        )}
      </div>
    </Section>
  )
}
