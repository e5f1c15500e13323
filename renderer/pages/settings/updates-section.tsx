import { useTranslation } from "react-i18next"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { useUpdatesStore } from "../../core/stores/updates.ts"
import { Section } from "../../ui/section.tsx"
import { BuiltinSkillsRow } from "./builtin-skills-row.tsx"
import { SwitchRow } from "./switch-row.tsx"
import { UpdatesCard } from "./updates/updates-card.tsx"

export function UpdatesSection() {
  const { t } = useTranslation("settings")
  const autoCheckUpdate = useSettingsStore(settings => settings.autoCheckUpdate)
  const autoDownloadUpdate = useSettingsStore(settings => settings.autoDownloadUpdate)
  const { setAutoCheckUpdate, setAutoDownloadUpdate } = useSettingsStore.getState()
  return (
    <Section title={t("updates.title")}>
      <UpdatesCard />
      <BuiltinSkillsRow />
      <SwitchRow
        label={t("updates.autoCheck")}
        description={t("updates.autoCheckDesc")}
        checked={autoCheckUpdate}
        onChange={setAutoCheckUpdate}
      />
      <SwitchRow
        label={t("updates.autoDownload")}
        description={t("updates.autoDownloadDesc")}
        checked={autoDownloadUpdate}
        onChange={value => {
          setAutoDownloadUpdate(value)
          useUpdatesStore.getState().setAutoDownload(value)
        }}
      />
    </Section>
  )
}
