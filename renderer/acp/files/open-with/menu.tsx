import { AppWindow, ChevronDown, FolderOpen, Globe, PanelRight } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { FileDone } from "../../../../common/host/files.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { platform } from "../../../core/platform.ts"
import { useArtifactPanelStore } from "../../../files/artifact-panel-store.ts"
import { toPreviewFileUrl } from "../../../files/html-url.ts"
import type { OpenTarget } from "../../../files/open-modes.ts"
import { openWithoutAsking } from "../../../files/preview/confirm-and-open.ts"
import type { PreviewFile } from "../../../files/preview-file.ts"
import { Button } from "../../../ui/button.tsx"
import { DropdownMenu, MenuItem, MenuSeparator } from "../../../ui/dropdown-menu.tsx"
import { OpenWithAppIcon } from "./app-icon.tsx"
import { openWithProgram, revealTarget } from "./target-actions.ts"
import { usePrograms } from "./use-programs.ts"

export interface OpenWithProps {
  target: OpenTarget
  name: string
  /** The same file, for the panel beside the chat. */
  previewTarget: PreviewFile
}

const revealTexts = { darwin: "fileCard.showInFinder", win32: "fileCard.showInExplorer" } as const

/**
 * The menu with ways to open a file: with a program, in its folder and, for an HTML file, in the panel or the browser.
 */
export function AttachmentOpenWithMenu({ target, name, previewTarget }: OpenWithProps) {
  const { t } = useTranslation("chat")
  const [isOpen, setOpen] = useState(false)
  const { programs, isLoading } = usePrograms(target, isOpen)
  const htmlUrl = toPreviewFileUrl(target, name)
  const revealText = revealTexts[platform() as "darwin"] ?? "fileCard.showInFileManager"

  const openFailed = () => void toast.error(t("fileCard.openWithFailed"))
  const revealFailed = () => void toast.error(t("fileCard.revealFailed"))
  const report = (done: Promise<FileDone>, failed: () => void) =>
    void done.then(({ ok }) => ok || failed(), failed)

  return (
    <DropdownMenu
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      maxHeight="18rem"
      data-testid="acp-attachment-open-with-menu"
      trigger={
        <Button
          variant="ghost"
          size="sm"
          aria-label={t("fileCard.openWithFile", { name })}
          data-testid="acp-attachment-open-with-trigger"
          className="mr-1.5"
        >
          <span className="@max-[400px]:hidden">{t("fileCard.openWith")}</span>
          <ChevronDown size={14} aria-hidden className="text-faint" />
        </Button>
      }
    >
      {htmlUrl && (
        <>
          <MenuItem
            icon={PanelRight}
            data-testid="acp-file-open-in-built-in-browser"
            onSelect={() => useArtifactPanelStore.getState().openPreview(previewTarget)}
          >
            {t("fileCard.openInBuiltInBrowser")}
          </MenuItem>
          <MenuItem
            icon={Globe}
            data-testid="acp-file-open-in-system-browser"
            onSelect={() => void hostApi.shell.openExternal(htmlUrl).catch(openFailed)}
          >
            {t("fileCard.openInSystemBrowser")}
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      {isLoading && (
        <MenuItem disabled data-testid="acp-attachment-open-with-loading">
          {t("fileCard.searchingApplications")}
        </MenuItem>
      )}
      {programs.map(({ handlerId, name, iconDataUrl }) => (
        <MenuItem
          key={handlerId}
          icon={<OpenWithAppIcon iconDataUrl={iconDataUrl} />}
          data-testid="acp-attachment-open-with-app"
          onSelect={() => report(openWithProgram(target, handlerId), openFailed)}
        >
          {name}
        </MenuItem>
      ))}
      {platform() === "linux" && (
        // Linux lists no programs. The default one is offered instead, since the page can show files, but not edit
        // them.
        <MenuItem
          icon={AppWindow}
          data-testid="acp-attachment-open-directly"
          onSelect={() =>
            void openWithoutAsking(previewTarget).then(error => error && openFailed(), openFailed)
          }
        >
          {t("filePreview.actions.openDirectly")}
        </MenuItem>
      )}
      {(isLoading || programs.length > 0) && <MenuSeparator />}
      <MenuItem
        icon={FolderOpen}
        data-testid="acp-attachment-reveal"
        onSelect={() => report(revealTarget(target), revealFailed)}
      >
        {t(revealText)}
      </MenuItem>
    </DropdownMenu>
  )
}
