import "./styles.css"
import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { FirstScreen } from "./core/first-screen.tsx"
import { loadFont } from "./core/font.ts"
import { startTexts } from "./core/i18n.ts"
import { useSettingsStore } from "./core/stores/settings.ts"
import { applyTheme } from "./core/theme.ts"

// The document lets nothing be painted until this has run: the first frame has the right colours already.
const { theme, language, init } = useSettingsStore.getState()
applyTheme(theme)
startTexts(language)
init().catch(error => console.error("The settings could not be loaded:", error))

loadFont().then(() =>
  createRoot(document.getElementById("root")!).render(
    <StrictMode>
      <FirstScreen />
    </StrictMode>,
  ),
)
