import type { PointerEventHandler } from "react"
import { ResizeLine } from "../../ui/resize-line.tsx"
import { useSettingsStore } from "../stores/settings.ts"

interface ResizeHandleProps {
  width: number
  onPointerDown: PointerEventHandler
}

export const ResizeHandle = ({ width, onPointerDown }: ResizeHandleProps) => (
  <ResizeLine
    label="Drag to resize sidebar"
    value={width}
    leftmost={220}
    rightmost={420}
    step={16}
    onChange={useSettingsStore.getState().setSidebarWidth}
    data-testid="sidebar-resize-handle"
    onPointerDown={onPointerDown}
    className="group absolute inset-y-0 -right-[4px] z-20 flex w-[8px] cursor-col-resize justify-center outline-none [app-region:no-drag]"
  >
    <span className="h-full w-px group-hover:bg-accent group-focus-visible:w-[2px] group-focus-visible:bg-accent" />
  </ResizeLine>
)
