import { Check, Languages } from "lucide-react"
import { useTranslation } from "react-i18next"
import icon from "../../../resources/icons/icon.svg"
import { supportedLanguages } from "../../core/i18n.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { ToggleButtons } from "../../ui/toggle-buttons.tsx"
import { IconColumn } from "./step-intro.tsx"

const features = ["noCommand", "modernUI", "bundles", "crossPlatform"] as const

export function WelcomeStep() {
  const { t } = useTranslation(["setup", "settings"])
  const language = useSettingsStore(settings => settings.language)
  const { setLanguage } = useSettingsStore.getState()
  return (
    <>
      {/* High enough for two lines, so that the layout doesn't shift when the language changes. */}
      <div className="flex min-h-[71px] items-center gap-[12px] p-[14px]">
        <img src={icon} alt="Tessro" className="size-[40px] shrink-0" />
        <p className="text-pretty">{t("welcome.description")}</p>
      </div>
      <div className="flex items-center gap-[12px] p-[14px]">
        <IconColumn>
          <Languages size={18} className="text-muted" />
        </IconColumn>
        <ToggleButtons
          aria-label={t("settings:appearance.language")}
          value={language}
          onChange={setLanguage}
          options={supportedLanguages.map(({ code, label }) => ({ value: code, label }))}
        />
      </div>
      <ul className="flex flex-1 flex-col justify-center gap-[8px] p-[14px] text-muted">
        {features.map(feature => (
          <li key={feature} className="flex items-center gap-[12px]">
            <IconColumn>
              <Check size={15} className="text-faint" />
            </IconColumn>
            {t(`welcome.features.${feature}`)}
          </li>
        ))}
      </ul>
    </>
  )
}
