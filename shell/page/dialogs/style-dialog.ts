import { elementCreator } from "../element.ts"
import { styleOverlay } from "../overlay-style/style-overlay.ts"
import styles from "./dialogs.css?raw"

/**
 * Styles a dialog's document, and returns the function that creates its elements. The class "alone" marks a dialog in a
 * window of its own, without a page below it.
 */
export function styleDialog(document: Document, language: string, ownStyles: string, cancel: () => void) {
  styleOverlay(document, styles + ownStyles)
  document.documentElement.lang = language
  document.documentElement.classList.toggle("alone", !window.document.body.childElementCount)
  document.addEventListener("keydown", event => {
    if (event.key === "Escape" && !event.defaultPrevented) cancel()
  })
  return elementCreator(document)
}
