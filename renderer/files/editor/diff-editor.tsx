import { MergeView } from "@codemirror/merge"
import { EditorView, lineNumbers } from "@codemirror/view"
import { useLayoutEffect, useRef, useState } from "react"
import { compareTexts } from "./compare-texts.ts"
import { diffSetup } from "./diff-setup.ts"
import { languageOf } from "./language.ts"
import { overviewHeight, overviewOf } from "./overview.ts"
import "./diff-editor.css"

interface DiffEditorProps {
  filePath: string
  original: string
  modified: string
  isWhole: boolean
}

export default function DiffEditor({ filePath, original, modified, isWhole }: DiffEditorProps) {
  const box = useRef<HTMLDivElement>(null)
  /** The last scroll position. Restored when an agent changes the file while the user reads it. */
  const scrollPosition = useRef<ScrollToOptions>(undefined)
  const [marks, setMarks] = useState({ removed: "", added: "" })

  useLayoutEffect(() => {
    // Lines that were never rendered have an estimated height, so the marks are updated whenever heights change.
    const draw = { read: () => overviewOf(merge), write: setMarks }
    const follow = EditorView.updateListener.of(({ heightChanged, view }) => {
      if (heightChanged) view.requestMeasure(draw)
    })
    const setup = [
      isWhole ? lineNumbers() : [],
      diffSetup(filePath),
      languageOf(filePath, original, modified),
    ]
    const merge = new MergeView({
      a: { doc: original, extensions: setup },
      b: { doc: modified, extensions: [setup, follow] },
      parent: box.current!,
      diffConfig: { override: compareTexts },
      highlightChanges: false,
      gutter: false,
    })
    // Scrolls only if necessary: it forces the layout of the texts, which would block the page for longer.
    if (scrollPosition.current) merge.dom.scrollTo(scrollPosition.current)
    merge.b.requestMeasure(draw)
    return () => {
      scrollPosition.current = { top: merge.dom.scrollTop, left: merge.dom.scrollLeft }
      merge.destroy()
    }
  }, [filePath, original, modified, isWhole])

  return (
    <div className="flex h-full">
      <div ref={box} className="min-w-0 flex-1 font-mono" />
      <svg
        aria-hidden
        viewBox={`0 0 8 ${overviewHeight}`}
        preserveAspectRatio="none"
        className="h-full w-[8px] shrink-0 border-line border-l stroke-2 opacity-70"
      >
        <path d={marks.removed} transform="translate(2)" className="stroke-danger" />
        <path d={marks.added} transform="translate(6)" className="stroke-ok" />
      </svg>
    </div>
  )
}
