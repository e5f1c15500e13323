import { Monitor, Moon, Sun } from "lucide-react"
import { type ReactNode, useId, useLayoutEffect } from "react"
import { useTranslation } from "react-i18next"
import { ToastArea } from "../ui/toast-area.tsx"
import { ToggleButtons } from "../ui/toggle-buttons.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import { supportedLanguages } from "./i18n.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { applyTheme } from "./theme.ts"

export function FirstScreen() {
  const { t } = useTranslation("settings")
  const { theme, language, setTheme, setLanguage } = useSettingsStore()
  useLayoutEffect(() => applyTheme(theme), [theme])

  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[51rem] px-8 py-7">
        <h1 className="text-[20px] font-semibold">{t("title")}</h1>
        <p className="mt-1.5 text-muted">{t("subtitle")}</p>
        <section className="mt-5 rounded-xl border border-line bg-surface">
          <Row label={t("appearance.theme")}>
            {label => (
              <ToggleButtons
                aria-labelledby={label}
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
            {label => (
              <ToggleButtons
                aria-labelledby={label}
                value={language}
                onChange={setLanguage}
                options={supportedLanguages.map(({ code, label }) => ({ value: code, label }))}
              />
            )}
          </Row>
        </section>
      </main>
      <ToastArea theme={theme} />
    </TooltipProvider>
  )
}

function Row({ label, children }: { label: string; children: (labelId: string) => ReactNode }) {
  const id = useId()
  return (
    <div className="flex items-center justify-between gap-4 border-line px-4 py-3.5 not-first:border-t">
      <span id={id} className="font-medium">
        {label}
      </span>
      {children(id)}
    </div>
  )
}
