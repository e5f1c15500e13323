import { FolderOpen, Plus, RefreshCw } from "lucide-react"
import { type RefObject, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { PageHeading } from "../../core/layout/page.tsx"
import { translateMessage } from "../../core/translate-message.ts"
import { Button } from "../../ui/button.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { ignoreDoubleClick } from "../../ui/ignore-double-click.ts"
import { toggleCapture, useCaptureStore } from "./capture/capture-store.ts"
import { createNote } from "./change-notes.ts"
import { useNotesStore } from "./notes-store.ts"
import { refreshNotes } from "./open-notes.ts"
import { useRunAction } from "./use-run-action.ts"

export function KnowledgeHeader({ captureButton }: { captureButton: RefObject<HTMLButtonElement | null> }) {
  const { t } = useTranslation(["knowledge", "common"])
  const root = useNotesStore(notes => notes.root)
  const isCapturing = useCaptureStore(capture => capture.isOpen)
  const runAction = useRunAction()
  const [isRefreshing, setRefreshing] = useState(false)

  const refresh = async () => {
    setRefreshing(true)
    await runAction("loadFailed", refreshNotes)
    setRefreshing(false)
  }
  const showVaultFolder = async () => {
    const problem = await hostApi.shell.openPath(root!).catch(errorMessage)
    if (problem) toast.error(translateMessage(problem))
  }

  return (
    <header className="flex shrink-0 flex-wrap items-end justify-between gap-x-4 gap-y-3 border-line border-b px-[24px] pt-[31px] pb-[17px]">
      <PageHeading
        title={t("title")}
        subtitle={
          <span title={root} className="block truncate">
            {t("eyebrow")} · {root ? inHome(root) : t("loading")}
          </span>
        }
      />
      <div className="flex flex-wrap items-center gap-2">
        <IconButton
          icon={RefreshCw}
          label={t("common:actions.refresh")}
          busy={isRefreshing}
          onClick={refresh}
        />
        <Button variant="ghost" className="font-normal!" disabled={!root} onClick={showVaultFolder}>
          <FolderOpen size={15} aria-hidden />
          {t("openFolder")}
        </Button>
        <Button ref={captureButton} variant="outline" aria-expanded={isCapturing} onClick={toggleCapture}>
          {t("capture.action")}
        </Button>
        <Button
          onClick={ignoreDoubleClick(() =>
            runAction("createFailed", () => createNote(t("newNote.fileName"))),
          )}
        >
          <Plus size={15} aria-hidden />
          {t("newNote.action")}
        </Button>
      </div>
    </header>
  )
}

/** Shortens "/home/ada/.brantlix/knowledge" to "~/.brantlix/knowledge". */
const inHome = (root: string) => root.replace(/^.*(?=[\\/]\.brantlix[\\/]knowledge$)/, "~")
