/*
 * Draws an HTML file as one row: its name and the panel icon both call `onOpen`, while the globe
 * passes the path to the host. The card holds no state. What a preview looks like is up to the
 * caller; without an `onOpen`, `openFile` hands the path to the host as well.
 */
import { CodeXml, Globe, PanelRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import type { AttachedFile } from "../../chat-state/types.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { openFile } from "./open-file.ts"

/**
 * The type parameter is the caller's own file type. So `onOpen` gets back the very object that was
 * passed in, with its other fields, although the card itself reads just the name and the path.
 */
interface HtmlFileCardProps<File> {
  file: File
  onOpen?: (file: File) => void
  /** The start of the test ids of the card and its buttons. */
  testId?: string
}

/** An HTML file that an agent has written. It opens within the window or in the system's browser. */
export function HtmlFileCard<File extends Pick<AttachedFile, "fileName" | "filePath">>({
  file,
  onOpen = openFile,
  testId = "html-message-artifact",
}: HtmlFileCardProps<File>) {
  const { t } = useTranslation("chat")
  const { fileName, filePath = "" } = file
  // A failure can come as a text that the promise resolves to or as a rejection. The `catch` turns
  // the second into the first, so one check covers both and the click handler can drop the
  // promise. The toast names the file, not the reason.
  const openInBrowser = async () => {
    const problem = await hostApi.shell.openPath(filePath).catch(() => "failed")
    if (problem) toast.error(t("generatedFiles.openHtmlFailed", { fileName }))
  }
  return (
    <div
      data-testid={`${testId}-card`}
      className="flex w-fit max-w-full items-center gap-0.5 rounded-[10px] border border-line bg-surface pr-1.5"
    >
      <button
        type="button"
        aria-label={t("generatedFiles.previewHtml", { fileName })}
        onClick={() => onOpen(file)}
        className="flex h-[38px] min-w-0 items-center gap-2.5 rounded-[9px] px-3 -outline-offset-2"
      >
        <CodeXml size={16} aria-hidden className="shrink-0 text-accent" />
        <span className="truncate text-[13px] font-medium">{escapeHidden(fileName)}</span>
      </button>
      <IconButton
        icon={PanelRight}
        label={t("generatedFiles.previewHtmlAction", { fileName })}
        data-testid={`${testId}-preview`}
        onClick={() => onOpen(file)}
      />
      <IconButton
        icon={Globe}
        label={t("generatedFiles.openHtmlInBrowser", { fileName })}
        data-testid={`${testId}-open-browser`}
        onClick={() => void openInBrowser()}
      />
    </div>
  )
}
