import { Compartment, EditorState, Text } from "@codemirror/state"

/**
 * Left to itself, the editor turns every line end into a line feed. With this separator its text is the very text
 * that it was given: where both kinds are mixed, the carriage returns stay within the lines.
 */
const separatorOf = (text: string) => (/(?:^|[^\r])\n/.test(text) || !text.includes("\n") ? "\n" : "\r\n")

const slot = new Compartment()

export const lineEndsOf = (text: string) => slot.of(EditorState.lineSeparator.of(separatorOf(text)))

/** A transaction that puts another text in place of the editor's. */
export function replaceText({ doc }: EditorState, text: string) {
  const separator = separatorOf(text)
  return {
    changes: { from: 0, to: doc.length, insert: Text.of(text.split(separator)) },
    effects: slot.reconfigure(EditorState.lineSeparator.of(separator)),
  }
}
