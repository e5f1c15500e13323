import type { Theme } from "../../common/app-settings.ts"

/**
 * Sets the theme's class on the document. "system" is resolved only once: later changes of the system's theme have no
 * effect. Any unknown value counts as "system", since the settings file can be edited by hand.
 */
export function applyTheme(theme: Theme): void {
  const systemTheme = () => (matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light")
  const { classList, dataset } = document.documentElement
  // Tells the shell whether the next start should look like this page or like the system.
  dataset.theme = theme === "light" || theme === "dark" ? theme : "system"
  classList.remove("light", "dark")
  classList.add(theme === "light" || theme === "dark" ? theme : systemTheme())
  // Ends the transitions that buttons have for hovering. Their colours would change later than the rest of the page.
  for (const change of document.getAnimations()) if (change instanceof CSSTransition) change.finish()
}
