/*
 * Starts the renderer: applies the stored settings, settles which page comes first, and renders
 * once the texts, the font and that page have loaded or failed. Loading begins before React does,
 * so the steps depend on their order.
 */
import i18next from "i18next"
import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { HashRouter } from "react-router"
import { AppRoot } from "./core/app-root.tsx"
import { loadFont } from "./core/font.ts"
import { goTo } from "./core/go-to.ts"
import { initTranslations } from "./core/i18n.ts"
import { loadFirstPage } from "./core/routes.tsx"
import { redirectsToSetup } from "./core/setup-redirect.ts"
import { prefetchChats } from "./core/startup.ts"
import { useSettingsStore } from "./core/stores/settings.ts"
import { applyTheme } from "./core/theme.ts"
import { registerExtensions } from "./extensions/index.ts"
import { copySelection } from "./ui/copy-selection.ts"

const { theme, language, setupComplete } = useSettingsStore.getState()
applyTheme(theme)
// Chinese and Japanese share characters, but draw them differently.
i18next.on("languageChanged", language => {
  document.documentElement.lang = language
})
/**
 * Comes after the listener is added, so that the first change of language also sets `lang`.
 */
const texts = initTranslations(language)
registerExtensions()

addEventListener("copy", copySelection)

/**
 * A function rather than a constant, since a redirect changes the hash. `#/setup` gives `/setup`,
 * and no hash gives `/`.
 */
const path = () => location.hash.slice(1) || "/"
// Before the first render, since the chat would appear for a moment and open a session.
if (redirectsToSetup(path(), setupComplete)) goTo("/setup")

/**
 * Reads the path again, so that after a redirect the setup page is loaded and no chats are
 * prefetched.
 */
const firstPage = loadFirstPage(path())
if (path() === "/")
  prefetchChats(firstPage).catch(error =>
    console.warn("The chats could not be requested before the first render:", error),
  )

// `allSettled` lets the app render even if a font or page fails to load.
Promise.allSettled([texts, loadFont(), firstPage]).then(() =>
  createRoot(document.getElementById("root")!).render(
    <StrictMode>
      <HashRouter>
        <AppRoot />
      </HashRouter>
    </StrictMode>,
  ),
)
