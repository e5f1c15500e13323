import { useMemo, useRef } from "react"
import { Virtualizer } from "virtua"
import { fileUrlOf } from "../../../html-url.ts"
import type { ViewProps } from "../kind.ts"
import { MarkdownFileUrl } from "./file-elements.tsx"
import { splitFrontMatter } from "./front-matter.ts"
import { passageKey, passageRows } from "./passage-rows.tsx"
import { passagesOf } from "./passages.ts"
import { useKeptPassages } from "./use-kept-passages.ts"

/** Renders only the visible passages, since a text can be as long as a book. */
export default function MarkdownPreview({ file, content, version }: ViewProps<string>) {
  const { frontMatter, body } = useMemo(() => splitFrontMatter(content), [content])
  const passages = useMemo(() => passagesOf(body), [body])
  const scroller = useRef<HTMLDivElement>(null)
  const first = frontMatter ? 1 : 0
  const list = useRef<HTMLDivElement>(null)
  const keepMounted = useKeptPassages(list, first + passages.length)
  const fileUrl = fileUrlOf(file)
  return (
    // An agent may have written the images again as well.
    <MarkdownFileUrl value={fileUrl && `${fileUrl}#${version}`}>
      <div
        ref={scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        tabIndex={0}
        className="h-full overflow-y-auto p-[16px] -outline-offset-2"
      >
        <div ref={list}>
          <Virtualizer scrollRef={scroller} startMargin={16} keepMounted={keepMounted}>
            {/* `frontMatter && …` would create a row for an empty text. */}
            {first > 0 && (
              <pre
                key="front"
                data-row={passageKey(0)}
                className="mb-4 whitespace-pre-wrap rounded-lg bg-hover px-3 py-2 font-mono text-[12px] text-muted wrap-anywhere"
              >
                {frontMatter}
              </pre>
            )}
            {passageRows(passages, { first })}
          </Virtualizer>
        </div>
      </div>
    </MarkdownFileUrl>
  )
}
