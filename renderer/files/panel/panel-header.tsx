import { X } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { platform } from "../../core/platform.ts"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { type PanelTab, useArtifactPanelStore } from "../artifact-panel-store.ts"
import type { PreviewFile } from "../preview-file.ts"
import { revealPath } from "../reveal-path.ts"

interface PanelHeaderProps {
  shown: PanelTab
  /** The shown file if it is a PDF or spreadsheet. A button that opens its folder then replaces the Changes tab. */
  documentOnDisk?: PreviewFile
}

export function PanelHeader({ shown, documentOnDisk }: PanelHeaderProps) {
  const { t } = useTranslation("chat")
  const { setTab, close } = useArtifactPanelStore.getState()
  const closePanel = () => {
    // The button disappears, and the focus would be lost with it.
    focusComposer()
    close()
  }
  const tabs: PanelTab[] = documentOnDisk ? ["preview", "browser"] : ["changes", "preview", "browser"]
  return (
    <header className="relative flex h-[39px] shrink-0 items-center border-line border-b pr-[6px] pl-[12px]">
      {platform() === "darwin" && <div aria-hidden className="absolute inset-0 [app-region:drag]" />}
      <div className="relative flex h-full min-w-0 gap-[18px] [app-region:no-drag]">
        {documentOnDisk && (
          <HeaderButton
            label={t("generatedFiles.openFolder")}
            onPress={() => revealPath(documentOnDisk.filePath)}
          />
        )}
        <div role="tablist" className="flex h-full min-w-0 gap-[18px]">
          {tabs.map(tab => (
            <HeaderButton
              key={tab}
              label={t(`artifactPanel.tabs.${tab}`)}
              isActive={tab === shown}
              onPress={() => setTab(tab)}
            />
          ))}
        </div>
      </div>
      <span className="relative ml-auto [app-region:no-drag]">
        <IconButton icon={X} label={t("filePreview.actions.close")} onClick={closePanel} />
      </span>
    </header>
  )
}

interface HeaderButtonProps {
  label: string
  /** Undefined for a button that isn't a tab. */
  isActive?: boolean
  onPress: () => void
}

/** Reacts when the pointer is pressed, not released, and leaves the focus where the user is writing. */
function HeaderButton({ label, isActive, onPress }: HeaderButtonProps) {
  const isPressed = useRef(false)
  const tab = isActive === undefined ? {} : { role: "tab", "aria-selected": isActive }
  return (
    <button
      type="button"
      {...tab}
      onPointerDown={({ button }) => {
        if (button !== 0) return
        isPressed.current = true
        onPress()
      }}
      onMouseDown={event => event.preventDefault()}
      onClick={() => {
        if (!isPressed.current) onPress()
        isPressed.current = false
      }}
      className={cx(
        "relative h-full truncate font-medium text-[13px] -outline-offset-2 transition-colors",
        isActive
          ? "text-ink after:absolute after:inset-x-0 after:bottom-0 after:h-[2px] after:bg-accent"
          : "text-muted hover:text-ink",
      )}
    >
      {label}
    </button>
  )
}
