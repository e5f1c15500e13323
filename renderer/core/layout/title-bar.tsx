import { Copy, type LucideIcon, Minus, Square, X } from "lucide-react"
import { useEffect, useState } from "react"
import { cx } from "../../ui/cx.ts"
import { hostApi } from "../host/host-api.ts"
import { platform } from "../platform.ts"

/** Only on Windows does the window have no frame of its own. */
export const TitleBarSlot = () => platform() === "win32" && <WindowsTitleBar />

function WindowsTitleBar() {
  const [maximized, setMaximized] = useState(false)
  const { minimize, maximize, close, isMaximized } = hostApi.window
  const readMaximized = () =>
    isMaximized()
      .then(setMaximized)
      .catch(() => {})
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once, when the title bar appears.
  useEffect(() => void readMaximized(), [])

  return (
    <div
      data-testid="windows-titlebar"
      className="flex h-[40px] shrink-0 justify-end bg-sidebar [app-region:drag]"
    >
      <WindowButton icon={Minus} title="Minimize" onClick={() => minimize().catch(() => {})} />
      <WindowButton
        icon={maximized ? Copy : Square}
        title={maximized ? "Restore" : "Maximize"}
        onClick={() =>
          maximize()
            .then(readMaximized)
            .catch(() => {})
        }
      />
      <WindowButton
        icon={X}
        title="Close"
        onClick={() => close().catch(() => {})}
        className="hover:bg-[#e81123] hover:text-white active:bg-[#c50f1f]"
      />
    </div>
  )
}

interface WindowButtonProps {
  icon: LucideIcon
  title: string
  onClick: () => void
  className?: string
}

function WindowButton({ icon: Icon, title, onClick, className }: WindowButtonProps) {
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      onClick={onClick}
      className={cx(
        "flex w-[44px] items-center justify-center text-muted -outline-offset-2 [app-region:no-drag]",
        className ?? "hover:bg-hover active:bg-press",
      )}
    >
      <Icon size={14} aria-hidden />
    </button>
  )
}
