import { useMemo, useRef } from "react"
import { Virtualizer } from "virtua"
import { noteTitle, withoutHeading } from "../../../common/knowledge-notes.ts"
import { pathToFileUrl } from "../../files/html-url.ts"
import { MarkdownFileUrl } from "../../files/preview/kinds/markdown/file-elements.tsx"
import { splitFrontMatter } from "../../files/preview/kinds/markdown/front-matter.ts"
import { passageRows } from "../../files/preview/kinds/markdown/passage-rows.tsx"
import { passagesOf } from "../../files/preview/kinds/markdown/passages.ts"
import { useKeptPassages } from "../../files/preview/kinds/markdown/use-kept-passages.ts"
import { evenGutters, noteWidth } from "./note-layout.ts"
import type { OpenNote } from "./notes-store.ts"

/**
 * Shows a note as formatted text. Only the passages in view are rendered (virtualisation): a note can be as long as a
 * book.
 */
export function NoteText({ note }: { note: OpenNote }) {
  const scroller = useRef<HTMLDivElement>(null)
  const passages = useMemo(() => passagesOf(textBelowTitle(note)), [note])
  const list = useRef<HTMLDivElement>(null)
  const keepMounted = useKeptPassages(list, passages.length)
  return (
    <MarkdownFileUrl value={pathToFileUrl(note.absPath)}>
      <div
        ref={scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        tabIndex={0}
        className={`${evenGutters} min-h-0 flex-1 overflow-y-auto -outline-offset-2`}
      >
        <div ref={list} className={`${noteWidth} pb-10`}>
          <Virtualizer scrollRef={scroller} keepMounted={keepMounted}>
            {passageRows(passages, { isNote: true })}
          </Virtualizer>
        </div>
      </div>
    </MarkdownFileUrl>
  )
}

/** Most notes begin with their title, which the page already shows above the text. */
function textBelowTitle({ content, relPath }: OpenNote): string {
  const text = splitFrontMatter(content).body.trimStart()
  return withoutHeading(noteTitle(content, relPath), text)
}
