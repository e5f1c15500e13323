import { HtmlFrame } from "../../../html/html-frame.tsx"
import { useArtifactPanelStore } from "../../../store.ts"
import type { ViewProps } from "../kind.ts"

export default function HtmlView({ file, version, place }: ViewProps<string>) {
  // `HtmlFrame` loads the file itself.
  return place === "preview" ? (
    <PageAnchor />
  ) : (
    <HtmlFrame key={version} path={file.filePath} title={file.fileName} />
  )
}

const noteAnchor = (element: HTMLElement | null) =>
  useArtifactPanelStore.getState().setHtmlPreviewAnchor(element)

/** The element that the HTML page of the Preview tab is placed over. */
const PageAnchor = () => <div ref={noteAnchor} className="h-full" />
