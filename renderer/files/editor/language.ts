import { LanguageDescription } from "@codemirror/language"
import { languages } from "@codemirror/language-data"
import { Compartment, type Extension } from "@codemirror/state"
import { ViewPlugin } from "@codemirror/view"
import { fileBaseName } from "../file-types.ts"
import { lineDirection } from "./line-direction.ts"

const slot = new Compartment()

/**
 * Returns the syntax highlighting for a file's name and, for prose, `lineDirection`. The rules of a language are loaded
 * with its first file, and are there immediately for later ones.
 */
export function languageOf(filePath: string, ...texts: string[]): Extension {
  const language = LanguageDescription.matchFilename(languages, fileBaseName(filePath))
  if (texts.some(hasEndlessLine)) return []
  const direction = language && language.name !== "Markdown" ? [] : lineDirection
  if (!language) return direction
  if (language.support) return [direction, language.support]
  const load = ViewPlugin.define(view => {
    let isWanted = true
    language
      .load()
      .then(support => {
        if (isWanted) view.dispatch({ effects: slot.reconfigure(support) })
      })
      .catch(error => console.error(`The colours for ${language.name} could not be loaded:`, error))
    return {
      destroy() {
        isWanted = false
      },
    }
  })
  return [direction, slot.of([]), load]
}

/** Characters. Minified files are a single line, whose highlighting would take longer than a frame. */
const maxLineLength = 20_000

function hasEndlessLine(text: string): boolean {
  let start = 0
  while (text.length - start > maxLineLength) {
    const end = text.lastIndexOf("\n", start + maxLineLength)
    if (end < start) return true
    start = end + 1
  }
  return false
}
