import { onDemand } from "../lazy-load.tsx"
import { useArtifactPanelStore } from "../store.ts"

const HtmlPreview = onDemand(() => import("./html-preview.tsx"))

/** The one HTML page of the window's Preview tab. Here, beside the pages, it outlasts each change of the tab. */
export function HtmlPreviewHost() {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  return file && <HtmlPreview file={file} />
}
