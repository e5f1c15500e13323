import { Monitor, Moon, Sun } from "lucide-react"
import { useTranslation } from "react-i18next"
import { chatRuntimes } from "../../chat-view/chat-runtimes.ts"
import { supportedLanguages } from "../../core/i18n.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { Row, Section } from "../../ui/section.tsx"
import { ToggleButtons } from "../../ui/toggle-buttons.tsx"
import { SwitchRow } from "./switch-row.tsx"

export function GeneralSection() {
  const { t } = useTranslation(["settings", "chat"])
  const theme = useSettingsStore(settings => settings.theme)
  const language = useSettingsStore(settings => settings.language)
  const chatRuntime = useSettingsStore(settings => settings.chatRuntime)
  const launchAtStartup = useSettingsStore(settings => settings.launchAtStartup)
  const { setTheme, setLanguage, setChatRuntime, setLaunchAtStartup } = useSettingsStore.getState()
  return (
    <Section title={t("appearance.title")}>
      <Row label={t("appearance.theme")}>
        {labelId => (
          <ToggleButtons
            aria-labelledby={labelId}
            value={theme}
            onChange={setTheme}
            options={[
              { value: "light", label: t("appearance.light"), icon: Sun },
              { value: "dark", label: t("appearance.dark"), icon: Moon },
              { value: "system", label: t("appearance.system"), icon: Monitor },
            ]}
          />
        )}
      </Row>
      <Row label={t("appearance.language")}>
        {labelId => (
          <ToggleButtons
            aria-labelledby={labelId}
            value={language}
            onChange={setLanguage}
            options={supportedLanguages.map(({ code, label }) => ({ value: code, label }))}
          />
        )}
      </Row>
      <Row
        label={t("chatRuntime.title")}
        description={
          <>
            <div>{t("chatRuntime.description")}</div>
            <div>{`${t("chatRuntime.legacy")}: ${t("chat:legacyChat.commandsRunFreely")}`}</div>
          </>
        }
      >
        {labelId => (
          <ToggleButtons
            aria-labelledby={labelId}
            data-testid="settings-chat-runtime"
            value={chatRuntime}
            onChange={setChatRuntime}
            options={chatRuntimes.map(value => ({ value, label: t(`chatRuntime.${value}`) }))}
          />
        )}
      </Row>
      <SwitchRow
        label={t("appearance.launchAtStartup")}
        description={t("appearance.launchAtStartupDesc")}
        checked={launchAtStartup}
        onChange={setLaunchAtStartup}
      />
    </Section>
  )
}
