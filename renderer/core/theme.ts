import type { Theme } from "../../common/app-settings.ts"

/**
 * Puts the theme's class on the document. "system" is resolved now; a later change of the system is not followed.
 * The settings file can be edited by hand, so another value counts as "system".
 */
export function applyTheme(theme: Theme): void {
  const systemTheme = () => (matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light")
  const { classList } = document.documentElement
  classList.remove("light", "dark")
  classList.add(theme === "light" || theme === "dark" ? theme : systemTheme())
  // Buttons fade between colours under the pointer. Here they would stay behind the rest of the page.
  for (const change of document.getAnimations()) if (change instanceof CSSTransition) change.finish()
}
