import { Compartment, EditorState, Text } from "@codemirror/state"
import { compareTexts } from "./compare-texts.ts"

/**
 * Returns the line separator with which the editor keeps a text exactly as it is. Without one, it converts all line
 * ends to line feeds. If a text mixes both kinds, the carriage returns stay within its lines.
 */
function separatorOf(text: string): string {
  if (text.includes("\n")) return /(?:^|[^\r])\n/.test(text) ? "\n" : "\r\n"
  // Excel's format "CSV (Macintosh)" has only carriage returns.
  return text.includes("\r") ? "\r" : "\n"
}

const slot = new Compartment()

export const lineEndsOf = (text: string) => slot.of(EditorState.lineSeparator.of(separatorOf(text)))

/**
 * Returns a transaction that replaces the editor's text. What is the same in both stays, and with it the scroll
 * position.
 */
export function replacementTransaction({ doc }: EditorState, text: string) {
  const separator = separatorOf(text)
  const next = Text.of(text.split(separator))
  const changes = compareTexts(doc.toString(), next.toString())
  return {
    changes: changes.map(({ fromA, toA, fromB, toB }) => ({
      from: fromA,
      to: toA,
      insert: next.slice(fromB, toB),
    })),
    effects: slot.reconfigure(EditorState.lineSeparator.of(separator)),
  }
}
