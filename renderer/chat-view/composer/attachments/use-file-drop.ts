import { type DragEvent, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { splitDroppedFiles } from "./dropped-files.ts"
import { stageBuffers, stagePaths } from "./stage.ts"

/** Lets files be dropped anywhere on an element. `isOver` is true while something is dragged over it. */
export function useFileDrop() {
  const { t } = useTranslation("chat")
  const [isOver, setOver] = useState(false)
  const consume = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  // The browser itself moves text into the input.
  const isText = ({ dataTransfer: { types } }: DragEvent) => types.length > 0 && !types.includes("Files")
  return {
    isOver,
    onDragOver: (event: DragEvent) => {
      if (isText(event)) return
      consume(event)
      setOver(true)
    },
    onDragLeave: (event: DragEvent) => {
      consume(event)
      // Going from one part of the element to another leaves nothing.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
    },
    onDrop: (event: DragEvent) => {
      if (isText(event)) return
      consume(event)
      setOver(false)
      const { pathFiles, bufferFiles } = splitDroppedFiles(event.dataTransfer)
      if (!pathFiles.length && !bufferFiles.length) toast.error(t("composer.folderDropUnsupported"))
      if (pathFiles.length) stagePaths(pathFiles)
      stageBuffers(bufferFiles)
    },
  }
}
