import { LanguageDescription, type LanguageSupport } from "@codemirror/language"
import { languages } from "@codemirror/language-data"
import { Compartment } from "@codemirror/state"
import type { EditorView } from "@codemirror/view"
import { fileBaseName } from "../file-types.ts"

const slot = new Compartment()

/** Empty until `showLanguage`. */
export const languageSlot = slot.of([])

/** Colours a text as the file's name says. The rules of a language load with its first file. Answers how to stop. */
export function showLanguage(filePath: string, views: readonly EditorView[]): () => void {
  const language = LanguageDescription.matchFilename(languages, fileBaseName(filePath))
  let isWanted = true
  const show = (support: LanguageSupport) => {
    if (!isWanted) return
    for (const view of views) view.dispatch({ effects: slot.reconfigure(support) })
  }
  if (language?.support) show(language.support)
  else {
    language
      ?.load()
      .then(show)
      .catch(error => console.error(`The colours for ${language.name} could not be loaded:`, error))
  }
  return () => {
    isWanted = false
  }
}
