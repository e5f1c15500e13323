import { elementsOf } from "../element.ts"
import { dressOverlay } from "../overlay-style/style-overlay.ts"
import styles from "./dialogs.css?raw"

/**
 * Styles a dialog's document, and returns the function that creates its elements. The class "alone" marks a dialog in a
 * window of its own, without a page below it.
 */
export function dressDialog(document: Document, language: string, ownStyles: string, cancel: () => void) {
  dressOverlay(document, styles + ownStyles)
  document.documentElement.lang = language
  document.documentElement.classList.toggle("alone", !window.document.body.childElementCount)
  document.addEventListener("keydown", event => {
    if (event.key === "Escape" && !event.defaultPrevented) cancel()
  })
  return elementsOf(document)
}
