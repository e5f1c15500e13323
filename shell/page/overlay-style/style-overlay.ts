import colors from "../../../common/colors.css?raw"
import { isDark } from "../is-dark.ts"
import { pageBackground } from "../page-background.ts"
import { refuseBrowserKeys, trapFocus } from "./focus-trap.ts"
import base from "./overlay.css?raw"

/** Styles an overlay like the page below it, and keeps the keyboard focus inside. */
export function styleOverlay(document: Document, styles: string): void {
  const { CSSStyleSheet } = document.defaultView as unknown as typeof globalThis
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(pageFonts() + colors + base + styles)
  document.adoptedStyleSheets = [sheet]
  document.documentElement.className = isPageDark() ? "dark" : "light"
  refuseBrowserKeys(document)
  trapFocus(document)
}

/** Whether the page looks dark. Checks its background, since the page may have another theme than the system. */
function isPageDark(): boolean {
  const background = pageBackground()
  return background ? isDark(background) : matchMedia("(prefers-color-scheme: dark)").matches
}

/** Returns the page's fonts, which an overlay's document doesn't share, with absolute URLs. */
function pageFonts(): string {
  const faces = [...window.document.styleSheets].flatMap(sheet =>
    rulesOf(sheet)
      .filter(rule => rule instanceof CSSFontFaceRule)
      .map(rule =>
        rule.cssText.replace(
          /url\("([^"]+)"\)/g,
          (_, url) => `url("${new URL(url, sheet.href ?? location.href)}")`,
        ),
      ),
  )
  return faces.join("\n")
}

/** Returns no rules if the style sheet is from another site: the browser denies access to it. */
function rulesOf(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules]
  } catch {
    return []
  }
}
