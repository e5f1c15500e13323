import type { ReactNode } from "react"
import { cx } from "../../ui/cx.ts"
import { useDividerDrag } from "../../ui/use-divider-drag.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { ResizeHandle } from "./resize-handle.tsx"

const collapsedWidth = 72

/** Knows the width alone, so that dragging it draws none of the content anew. */
export function SidebarFrame({ children }: { children: ReactNode }) {
  const collapsed = useSettingsStore(settings => settings.sidebarCollapsed)
  const width = useSettingsStore(settings => settings.sidebarWidth)
  // The sidebar begins at the window's edge, so the pointer's place is its width.
  const { isDragging, onPointerDown } = useDividerDrag(useSettingsStore.getState().setSidebarWidth)
  return (
    <aside
      data-testid="sidebar"
      style={{ width: collapsed ? collapsedWidth : width }}
      className={cx(
        // Very large letters leave the chat half of the window.
        "relative max-w-[50vw] shrink-0 select-none border-line border-r bg-sidebar [anchor-name:--sidebar]",
        !isDragging && "transition-[width] duration-300",
      )}
    >
      {/* Icons stand at their place at once, however wide the sidebar still is. */}
      <div
        style={{ width: collapsed ? collapsedWidth - 1 : undefined }}
        className="flex h-full flex-col overflow-y-auto overflow-x-hidden pb-[9px]"
      >
        {children}
      </div>
      {!collapsed && <ResizeHandle width={width} onPointerDown={onPointerDown} />}
    </aside>
  )
}
