import { Transaction } from "@codemirror/state"
import { EditorView } from "@codemirror/view"
import { useLayoutEffect, useRef } from "react"
import type { CodeViewerProps } from "./code-viewer.tsx"
import { languageOf } from "./language.ts"
import { lineEndsOf, replacementTransaction } from "./line-ends.ts"
import { textSetup } from "./text-setup.ts"

export default function TextEditor({
  filePath,
  value,
  onChange,
  readOnly = false,
}: Omit<CodeViewerProps, "className">) {
  const box = useRef<HTMLDivElement>(null)
  const editor = useRef<EditorView>(null)
  const newest = useRef({ value, onChange })
  newest.current = { value, onChange }
  /** The text that the editor currently has. */
  const text = useRef(value)

  // A layout effect, since the first frame would otherwise be empty.
  useLayoutEffect(() => {
    text.current = newest.current.value
    const report = EditorView.updateListener.of(({ docChanged, transactions, state }) => {
      if (!docChanged || transactions.some(transaction => transaction.annotation(Transaction.remote))) return
      text.current = state.sliceDoc()
      newest.current.onChange?.(text.current)
    })
    const view = new EditorView({
      doc: text.current,
      extensions: [
        lineEndsOf(text.current),
        textSetup(filePath, readOnly),
        languageOf(filePath, text.current),
        report,
      ],
      parent: box.current!,
    })
    editor.current = view
    return () => view.destroy()
  }, [filePath, readOnly])

  useLayoutEffect(() => {
    const { current: view } = editor
    if (!view || value === text.current) return
    text.current = value
    const inView = view.state.doc.lineAt(view.lineBlockAtHeight(view.scrollDOM.scrollTop).from)
    const replacement = view.state.update({
      ...replacementTransaction(view.state, value),
      annotations: Transaction.remote.of(true),
    })
    view.dispatch(replacement)
    // The editor keeps the first visible line in place. If everything around that line was replaced, too, it would
    // scroll to the top.
    if (replacement.changes.touchesRange(inView.from) !== "cover") return
    const { doc } = view.state
    const { from } = doc.line(Math.min(inView.number, doc.lines))
    view.dispatch({ effects: EditorView.scrollIntoView(from, { y: "start", yMargin: 0 }) })
  }, [value])

  return <div ref={box} className="h-full font-mono" />
}
