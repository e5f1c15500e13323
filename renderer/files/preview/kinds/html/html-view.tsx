import { useArtifactPanelStore } from "../../../artifact-panel-store.ts"
import { HtmlFrame } from "../../../html/html-frame.tsx"
import type { ViewProps } from "../kind.ts"

export default function HtmlView({ file, version, place }: ViewProps<string>) {
  // `HtmlFrame` loads the file itself.
  return place === "preview" ? (
    <PreviewAnchor />
  ) : (
    <HtmlFrame key={version} path={file.filePath} title={file.fileName} />
  )
}

const setAnchor = (element: HTMLElement | null) =>
  useArtifactPanelStore.getState().setHtmlPreviewAnchor(element)

/** The element that the HTML file of the Preview tab is placed over. */
const PreviewAnchor = () => <div ref={setAnchor} className="h-full" />
