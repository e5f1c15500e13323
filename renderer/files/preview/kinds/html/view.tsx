import { useEffect, useState } from "react"
import { lendFolder, returnFolder } from "../../../browsed-folder.ts"
import { HtmlFrame } from "../../../html/html-frame.tsx"
import type { PreviewFile } from "../../../preview-file.ts"
import { useArtifactPanelStore } from "../../../store.ts"
import type { ViewProps } from "../kind.ts"

export default function HtmlView({ file, version, place }: ViewProps<string>) {
  if (place === "preview") return <PageAnchor />
  // The frame loads the file by itself.
  if (place === "workspace") return <HtmlFrame key={version} path={file.filePath} title={file.fileName} />
  return <PageOfAnyFolder file={file} version={version} />
}

const noteAnchor = (element: HTMLElement | null) =>
  useArtifactPanelStore.getState().setHtmlPreviewAnchor(element)

/** The one confined page of the window is laid over this element. */
const PageAnchor = () => <div ref={noteAnchor} className="h-full" />

function PageOfAnyFolder({ file: { filePath, fileName }, version }: { file: PreviewFile; version: number }) {
  const [readable, setReadable] = useState<string>()
  useEffect(() => {
    let isCurrent = true
    lendFolder(filePath.replace(/[^\\/]*$/, "")).then(() => isCurrent && setReadable(filePath))
    return () => {
      isCurrent = false
      returnFolder()
    }
  }, [filePath])
  return readable === filePath && <HtmlFrame key={version} path={filePath} title={fileName} />
}
