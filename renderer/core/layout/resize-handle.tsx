import type { KeyboardEvent, PointerEventHandler } from "react"
import { useSettingsStore } from "../stores/settings.ts"

const narrowest = 220
const widest = 420
const step = 16

interface ResizeHandleProps {
  width: number
  onPointerDown: PointerEventHandler
}

export function ResizeHandle({ width, onPointerDown }: ResizeHandleProps) {
  const setSidebarWidth = useSettingsStore(settings => settings.setSidebarWidth)
  const onKeyDown = (event: KeyboardEvent) => {
    const widths: Record<string, number> = {
      ArrowLeft: width - step,
      ArrowRight: width + step,
      Home: narrowest,
      End: widest,
    }
    const next = widths[event.key]
    if (next === undefined) return
    event.preventDefault()
    setSidebarWidth(next)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no <hr>.
    <div
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-valuemin={narrowest}
      aria-valuemax={widest}
      aria-valuenow={width}
      aria-label="Drag to resize sidebar"
      title="Drag to resize sidebar"
      data-testid="sidebar-resize-handle"
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      className="group absolute inset-y-0 -right-[4px] z-20 flex w-[8px] cursor-col-resize justify-center outline-none [app-region:no-drag]"
    >
      <span className="h-full w-px group-hover:bg-accent group-focus-visible:w-[2px] group-focus-visible:bg-accent" />
    </div>
  )
}
