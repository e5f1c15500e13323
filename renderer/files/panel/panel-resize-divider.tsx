import type { KeyboardEvent, RefObject } from "react"
import { cx } from "../../ui/cx.ts"
import { useDividerDrag } from "../../ui/use-divider-drag.ts"
import { panelWidth, useArtifactPanelStore } from "../store.ts"

interface PanelResizeDividerProps {
  containerRef: RefObject<HTMLElement | null>
  className?: string
}

const step = 2

export function PanelResizeDivider({ containerRef, className }: PanelResizeDividerProps) {
  const { widthPct, setWidthPct } = useArtifactPanelStore()
  const { isDragging, onPointerDown } = useDividerDrag(clientX => {
    const box = containerRef.current?.getBoundingClientRect()
    if (box && box.width > 0) setWidthPct(((box.right - clientX) / box.width) * 100)
  })

  const onKeyDown = (event: KeyboardEvent) => {
    const widths: Record<string, number> = {
      ArrowLeft: widthPct + step,
      ArrowRight: widthPct - step,
      Home: panelWidth.max,
      End: panelWidth.min,
    }
    const next = widths[event.key]
    if (next === undefined) return
    event.preventDefault()
    setWidthPct(next)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no <hr>.
    <div
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-valuemin={panelWidth.min}
      aria-valuemax={panelWidth.max}
      aria-valuenow={Math.round(widthPct)}
      aria-label="Drag to resize width"
      title="Drag to resize width"
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      className={cx(
        "group relative z-30 -mx-[3px] hidden w-[6px] shrink-0 cursor-col-resize touch-none justify-center outline-none lg:flex",
        className,
      )}
    >
      {/* A page in the panel would take the pointer away as soon as it comes over it. */}
      {isDragging && <span className="fixed inset-0" />}
      <span
        className={cx(
          "w-px group-hover:bg-accent group-focus-visible:w-[2px] group-focus-visible:bg-accent",
          isDragging ? "bg-accent" : "bg-line",
        )}
      />
    </div>
  )
}

export default PanelResizeDivider
