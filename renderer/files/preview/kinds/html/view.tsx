import { HtmlFrame } from "../../../html/html-frame.tsx"
import { useArtifactPanelStore } from "../../../store.ts"
import type { ViewProps } from "../kind.ts"

export default function HtmlView({ file, version, place }: ViewProps<string>) {
  // The frame loads the file by itself.
  return place === "preview" ? (
    <PageAnchor />
  ) : (
    <HtmlFrame key={version} path={file.filePath} title={file.fileName} />
  )
}

const noteAnchor = (element: HTMLElement | null) =>
  useArtifactPanelStore.getState().setHtmlPreviewAnchor(element)

/** The one confined page of the window is laid over this element. */
const PageAnchor = () => <div ref={noteAnchor} className="h-full" />
