import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { useDropZone } from "../../../ui/use-drop-zone.ts"
import { splitDroppedFiles } from "./dropped-files.ts"
import { stageBuffers, stagePaths } from "./stage.ts"

/** Attaches what is dropped on the composer. */
export function useFileDrop() {
  const { t } = useTranslation("chat")
  return useDropZone(dropped => {
    const { pathFiles, bufferFiles } = splitDroppedFiles(dropped)
    if (!pathFiles.length && !bufferFiles.length) toast.error(t("composer.folderDropUnsupported"))
    if (pathFiles.length) stagePaths(pathFiles)
    stageBuffers(bufferFiles)
  })
}
