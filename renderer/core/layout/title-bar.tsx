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
  // biome-ignore lint/correctness/useExhaustiveDependencies: `readMaximized` is new each time. It runs once.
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
        colors="hover:bg-[#e81123] hover:text-white active:bg-[#c50f1f]"
      />
    </div>
  )
}

interface WindowButtonProps {
  icon: LucideIcon
  title: string
  onClick: () => void
  /** Classes with the button's colours while it is hovered over or pressed. */
  colors?: string
}

function WindowButton({
  icon: Icon,
  title,
  onClick,
  colors = "hover:bg-hover active:bg-press",
}: WindowButtonProps) {
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      onClick={onClick}
      className={cx(
        "flex w-[44px] items-center justify-center text-muted -outline-offset-2 [app-region:no-drag]",
        colors,
      )}
    >
      <Icon size={14} aria-hidden />
    </button>
  )
}
