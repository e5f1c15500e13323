import { Decoration, EditorView } from "@codemirror/view"
import { hasRightToLeft } from "../../ui/text-direction.ts"

const autoDirection = Decoration.line({ attributes: { dir: "auto" } })

/** Lets lines in Arabic or Hebrew start at the right. Otherwise, they can't be read if they contain a foreign name. */
export const lineDirection = [
  EditorView.perLineTextDirection.of(true),
  EditorView.decorations.of(({ state: { doc }, viewport }) => {
    const marks = []
    for (let { from, to, text } = doc.lineAt(viewport.from); ; { from, to, text } = doc.lineAt(to + 1)) {
      if (hasRightToLeft(text)) marks.push(autoDirection.range(from))
      if (to >= viewport.to) return Decoration.set(marks)
    }
  }),
]
