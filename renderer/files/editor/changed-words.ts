import { getChunks } from "@codemirror/merge"
import { type EditorState, RangeSetBuilder } from "@codemirror/state"
import { Decoration, EditorView } from "@codemirror/view"

const word = Decoration.mark({ class: "cm-changed-word" })

/** Marks what has changed within a line. If that is most of the line, the colour of the line is enough. */
export const markChangedWords = EditorView.decorations.of(({ state, viewport }) => {
  const marks = new RangeSetBuilder<Decoration>()
  for (const { from, to } of changesIn(state, viewport)) {
    for (let position = from; position < to; ) {
      const line = state.doc.lineAt(position)
      const text = line.from + line.text.search(/\S|$/)
      const [first, last] = [Math.max(from, text), Math.min(to, line.to)]
      if (first < last && last - first <= (line.to - text) / 2) marks.add(first, last, word)
      position = line.to + 1
    }
  }
  return marks.finish()
})

/** Returns only the changes in the visible lines, since a change can be as long as the text. */
function changesIn(state: EditorState, drawn: { from: number; to: number }) {
  const { chunks, side } = getChunks(state) ?? { chunks: [], side: null }
  return chunks
    .flatMap(({ fromA, fromB, changes }) =>
      changes.map(change =>
        side === "a"
          ? { from: fromA + change.fromA, to: fromA + change.toA }
          : { from: fromB + change.fromB, to: fromB + change.toB },
      ),
    )
    .map(({ from, to }) => ({ from: Math.max(from, drawn.from), to: Math.min(to, drawn.to) }))
}
