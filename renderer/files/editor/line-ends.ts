import { Compartment, EditorState, Text } from "@codemirror/state"
import { compareTexts } from "./compare-texts.ts"

/**
 * Left to itself, the editor turns every line end into a line feed. With this separator its text is the very text
 * that it was given: where both kinds are mixed, the carriage returns stay within the lines.
 */
function separatorOf(text: string): string {
  if (text.includes("\n")) return /(?:^|[^\r])\n/.test(text) ? "\n" : "\r\n"
  // As Excel writes "CSV (Macintosh)".
  return text.includes("\r") ? "\r" : "\n"
}

const slot = new Compartment()

export const lineEndsOf = (text: string) => slot.of(EditorState.lineSeparator.of(separatorOf(text)))

/** A transaction that turns the editor's text into another one. What is alike stays, and with it the line in view. */
export function replaceText({ doc }: EditorState, text: string) {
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
