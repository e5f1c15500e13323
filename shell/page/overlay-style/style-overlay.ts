import colours from "../../../common/colours.css?raw"
import { keepFocusInside, refuseBrowserKeys } from "./focus-trap.ts"
import base from "./overlay.css?raw"

/** Makes an overlay look like the page below it, and keeps the keyboard with it. */
export function dressOverlay(document: Document, styles: string): void {
  const { CSSStyleSheet } = document.defaultView as unknown as typeof globalThis
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(pageFonts() + colours + base + styles)
  document.adoptedStyleSheets = [sheet]
  document.documentElement.className = isDark() ? "dark" : "light"
  refuseBrowserKeys(document)
  keepFocusInside(document)
}

/** By what the user sees: the page may have a theme of its own, whatever the system's is. */
function isDark(): boolean {
  const canvas = new OffscreenCanvas(1, 1).getContext("2d")!
  canvas.fillStyle = getComputedStyle(window.document.body).backgroundColor
  canvas.fillRect(0, 0, 1, 1)
  const [red, green, blue, opacity] = canvas.getImageData(0, 0, 1, 1).data as unknown as number[]
  if (!opacity) return matchMedia("(prefers-color-scheme: dark)").matches
  return red! + green! + blue! < 384
}

/** Fonts belong to one document, so the page's are named again, with addresses that hold from everywhere. */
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

/** Nobody may look into a sheet that the page has from another site. */
function rulesOf(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules]
  } catch {
    return []
  }
}
