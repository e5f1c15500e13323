import { elementsOf } from "../element.ts"
import { dressOverlay } from "../overlay-style/style-overlay.ts"
import styles from "./dialogs.css?raw"

/** The ground that every dialog stands on. In a window of its own it has no page below it. */
export function dressDialog(document: Document, language: string, ownStyles: string, cancel: () => void) {
  dressOverlay(document, styles + ownStyles)
  document.documentElement.lang = language
  document.documentElement.classList.toggle("alone", !window.document.body.childElementCount)
  document.addEventListener("keydown", event => {
    if (event.key === "Escape" && !event.defaultPrevented) cancel()
  })
  return elementsOf(document)
}
