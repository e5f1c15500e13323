import type { RefObject } from "react"
import { cx } from "../../ui/cx.ts"
import { ResizeLine } from "../../ui/resize-line.tsx"
import { useDividerDrag } from "../../ui/use-divider-drag.ts"
import { panelWidth, useArtifactPanelStore } from "../artifact-panel-store.ts"

interface PanelResizeDividerProps {
  containerRef: RefObject<HTMLElement | null>
  className?: string
}

export function PanelResizeDivider({ containerRef, className }: PanelResizeDividerProps) {
  const { widthPct, setWidthPct } = useArtifactPanelStore()
  const { isDragging, onPointerDown } = useDividerDrag(clientX => {
    const box = containerRef.current?.getBoundingClientRect()
    if (box && box.width > 0) setWidthPct(((box.right - clientX) / box.width) * 100)
  })

  return (
    <ResizeLine
      label="Drag to resize width"
      value={widthPct}
      leftmost={panelWidth.max}
      rightmost={panelWidth.min}
      step={2}
      onChange={setWidthPct}
      onPointerDown={onPointerDown}
      className={cx(
        "group relative z-30 -mx-[3px] hidden w-[6px] shrink-0 cursor-col-resize touch-none justify-center outline-none panel:flex",
        className,
      )}
    >
      {/* Covers the window during the drag: otherwise, an HTML file in the panel would get the pointer's events. */}
      {isDragging && <span className="fixed inset-0" />}
      <span
        className={cx(
          "w-px group-hover:bg-accent group-focus-visible:w-[2px] group-focus-visible:bg-accent",
          isDragging ? "bg-accent" : "bg-line",
        )}
      />
    </ResizeLine>
  )
}

export default PanelResizeDivider
