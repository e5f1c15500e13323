import { useEffect, useRef, useState } from "react"
import { errorMessage } from "../../../../core/errors.ts"
import { cx } from "../../../../ui/cx.ts"
import { Loading } from "../../loading.tsx"
import type { ViewProps } from "../kind.ts"
import { showDocument } from "./show-document.ts"
import "./pdf.css"

/** Returns the width of a page in the Workspace tab, where pages have a margin. */
const workspacePageWidth = (width: number) => Math.min(820, width - 32)

export default function PdfPreview({ file, content, place, onFail }: ViewProps<Uint8Array>) {
  const container = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState<Uint8Array>()
  /** The last scroll position. Restored when an agent writes the file again while the user reads it. */
  const top = useRef(0)
  useEffect(() => {
    const element = container.current!
    const end = showDocument(content, {
      container: element,
      top: top.current,
      pageWidth: place === "workspace" ? workspacePageWidth : width => width,
      onShown: () => setShown(content),
      onFail: error => onFail(errorMessage(error)),
    })
    return () => {
      top.current = element.scrollTop
      end()
    }
  }, [content, place, onFail])
  return (
    <div className="relative h-full">
      <div
        ref={container}
        role="document"
        aria-label={file.fileName}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        tabIndex={0}
        className={cx("pdf-pages absolute inset-0 overflow-auto", place === "workspace" && "in-workspace")}
      >
        <div className="pdfViewer" />
      </div>
      {shown !== content && <Loading className="absolute inset-0" />}
    </div>
  )
}
