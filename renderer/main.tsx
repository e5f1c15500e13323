import "./styles.css"
import i18next from "i18next"
import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { HashRouter } from "react-router"
import { AppRoot } from "./core/app-root.tsx"
import { loadFont } from "./core/font.ts"
import { startTexts } from "./core/i18n.ts"
import { useSettingsStore } from "./core/stores/settings.ts"
import { applyTheme } from "./core/theme.ts"

// The document lets nothing be painted until this has run: the first frame has the right colours already.
const { theme, language } = useSettingsStore.getState()
applyTheme(theme)
// Chinese and Japanese share letters that they draw differently.
i18next.on("languageChanged", language => {
  document.documentElement.lang = language
})
startTexts(language)

loadFont().then(() =>
  createRoot(document.getElementById("root")!).render(
    <StrictMode>
      <HashRouter>
        <AppRoot />
      </HashRouter>
    </StrictMode>,
  ),
)
