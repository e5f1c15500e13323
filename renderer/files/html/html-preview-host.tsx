import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import { lazyComponent } from "../lazy-load.tsx"

const HtmlPreview = lazyComponent(() => import("./html-preview.tsx"))

/**
 * Contains the HTML file of the Preview tab. It is rendered outside the application's pages, so that the HTML file
 * survives any change of tab.
 */
export function HtmlPreviewHost() {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  return file && <HtmlPreview file={file} />
}
