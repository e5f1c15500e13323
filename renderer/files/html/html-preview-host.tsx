import { lazyComponent } from "../lazy-load.tsx"
import { useArtifactPanelStore } from "../store.ts"

const HtmlPreview = lazyComponent(() => import("./html-preview.tsx"))

/**
 * Contains the HTML page of the Preview tab. It is rendered outside the application's pages, so that the HTML page
 * survives any change of tab.
 */
export function HtmlPreviewHost() {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  return file && <HtmlPreview file={file} />
}
