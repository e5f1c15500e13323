import { useMemo, useRef } from "react"
import { Virtualizer } from "virtua"
import { fileAddress } from "../../../html-address.ts"
import type { ViewProps } from "../kind.ts"
import { TextAddress } from "./elements.tsx"
import { splitFrontMatter } from "./front-matter.ts"
import { passageRows } from "./passage-rows.tsx"
import { passagesOf } from "./passages.ts"
import { useSelectedPassages } from "./use-selected-passages.ts"

/** Only the passages in view are drawn: a text may be as long as a book. */
export default function MarkdownView({ file, content }: ViewProps<string>) {
  const { frontMatter, body } = useMemo(() => splitFrontMatter(content), [content])
  const passages = useMemo(() => passagesOf(body), [body])
  const scroller = useRef<HTMLDivElement>(null)
  // An empty text would be a row.
  const hasFrontMatter = frontMatter !== ""
  const { keepMounted, onKeyDown } = useSelectedPassages(passages.length, hasFrontMatter ? 1 : 0)
  return (
    <TextAddress value={fileAddress(file)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as in any page, Ctrl+A selects. */}
      <div
        ref={scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        tabIndex={0}
        onKeyDown={onKeyDown}
        className="h-full overflow-y-auto p-[16px] -outline-offset-2"
      >
        <Virtualizer scrollRef={scroller} startMargin={16} keepMounted={keepMounted}>
          {hasFrontMatter && (
            <pre
              key="front"
              className="mb-4 whitespace-pre-wrap rounded-lg bg-hover px-3 py-2 font-mono text-[12px] text-muted wrap-anywhere"
            >
              {frontMatter}
            </pre>
          )}
          {passageRows(passages)}
        </Virtualizer>
      </div>
    </TextAddress>
  )
}
