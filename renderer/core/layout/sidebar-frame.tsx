import type { ReactNode } from "react"
import { cx } from "../../ui/cx.ts"
import { useDividerDrag } from "../../ui/use-divider-drag.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { ResizeHandle } from "./resize-handle.tsx"

const collapsedWidth = 72

/** The only component that reads the width, so that dragging it doesn't render the content again. */
export function SidebarFrame({ children }: { children: ReactNode }) {
  const collapsed = useSettingsStore(settings => settings.sidebarCollapsed)
  const width = useSettingsStore(settings => settings.sidebarWidth)
  // The sidebar begins at the window's edge, so the pointer's x-coordinate is its width.
  const { isDragging, onPointerDown } = useDividerDrag(useSettingsStore.getState().setSidebarWidth)
  return (
    <aside
      data-testid="sidebar"
      style={{ width: collapsed ? collapsedWidth : width }}
      className={cx(
        // With very large text, half of the window remains for the chat.
        "relative max-w-[50vw] shrink-0 select-none border-line border-r bg-sidebar [anchor-name:--sidebar]",
        !isDragging && "transition-[width] duration-300",
      )}
    >
      {/* The fixed width puts the icons in place immediately, while the collapsing sidebar is still wider. */}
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
