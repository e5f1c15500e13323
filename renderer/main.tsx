import i18next from "i18next"
import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { HashRouter } from "react-router"
import { AppRoot } from "./core/app-root.tsx"
import { loadFont } from "./core/font.ts"
import { startTexts } from "./core/i18n.ts"
import { loadFirstPage } from "./core/routes.tsx"
import { useSettingsStore } from "./core/stores/settings.ts"
import { applyTheme } from "./core/theme.ts"

const { theme, language } = useSettingsStore.getState()
applyTheme(theme)
// Chinese and Japanese share letters that they draw differently.
i18next.on("languageChanged", language => {
  document.documentElement.lang = language
})
startTexts(language)

Promise.allSettled([loadFont(), loadFirstPage(location.hash.slice(1) || "/")]).then(() =>
  createRoot(document.getElementById("root")!).render(
    <StrictMode>
      <HashRouter>
        <AppRoot />
      </HashRouter>
    </StrictMode>,
  ),
)
