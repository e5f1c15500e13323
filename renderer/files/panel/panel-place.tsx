import type { RefObject } from "react"
import { useTranslation } from "react-i18next"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import { lazyComponent } from "../lazy-load.tsx"
import { Loading } from "../preview/loading.tsx"
import type { ArtifactPanelProps } from "./artifact-panel.tsx"

const ArtifactPanel = lazyComponent(() => import("./artifact-panel.tsx"), <Loading />)
const PanelResizeDivider = lazyComponent(() => import("./panel-resize-divider.tsx"))

interface PanelPlaceProps extends ArtifactPanelProps {
  /** The element that contains the conversation and the panel. */
  containerRef: RefObject<HTMLElement | null>
}

/**
 * The panel at the right of a chat page, with the line that changes its width. In a narrow window, or with large text,
 * it covers the conversation until it is closed. Its code is loaded when it is first opened.
 */
export function PanelPlace({ containerRef, ...panel }: PanelPlaceProps) {
  const { t } = useTranslation("chat")
  const widthPct = useArtifactPanelStore(({ widthPct }) => widthPct)
  return (
    <>
      <PanelResizeDivider containerRef={containerRef} />
      <aside
        data-testid="artifact-panel-aside"
        aria-label={t("toolbar.workspace")}
        className="shrink-0 max-panel:absolute max-panel:inset-0 max-panel:z-20 max-panel:w-auto! max-panel:bg-canvas max-panel:[@media(height>=320px)]:bottom-[anchor(--composer_top,0px)]"
        style={{ width: `${widthPct}%` }}
      >
        <ArtifactPanel {...panel} />
      </aside>
    </>
  )
}
