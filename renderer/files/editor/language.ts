import { LanguageDescription, type LanguageSupport } from "@codemirror/language"
import { languages } from "@codemirror/language-data"
import { Compartment } from "@codemirror/state"
import type { EditorView } from "@codemirror/view"
import { fileBaseName } from "../file-types.ts"

const slot = new Compartment()

/** Empty until `showLanguage`. */
export const languageSlot = slot.of([])

/** Files that were made small for machines stand in one line, whose colours would take longer than a frame. */
const longestLine = 20_000
const hasEndlessLine = ({ state }: EditorView) =>
  Iterator.from(state.doc.iterLines()).some(line => line.length > longestLine)

/** Colours a text as the file's name says. The rules of a language load with its first file. Answers how to stop. */
export function showLanguage(filePath: string, views: readonly EditorView[]): () => void {
  if (views.some(hasEndlessLine)) return () => {}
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
