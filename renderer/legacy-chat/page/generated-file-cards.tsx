import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { LazyRows } from "../../chat-view/lazy-rows.tsx"
import { LineCounts } from "../../chat-view/line-counts.tsx"
import { computeDiffStats } from "../../files/file-changes.ts"
import {
  isBinaryDocumentExtension,
  isHtmlExtension,
  isPowerPointExtension,
  isTextDiffable,
  isWordExtension,
} from "../../files/file-types.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import { revealPath } from "../../files/reveal-path.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { HtmlFileCard } from "../media/html-file-card.tsx"

interface GeneratedFileCardsProps {
  files: readonly PreviewFile[]
  onOpen: (file: PreviewFile) => void
}

/** The files that the agent changed in a turn. */
export function GeneratedFileCards({ files, onOpen }: GeneratedFileCardsProps) {
  const { t } = useTranslation("chat")
  const [htmlFiles, others] = useMemo(
    () => [files.filter(isHtml), files.filter(file => !isHtml(file))],
    [files],
  )
  if (files.length === 0) return null
  return (
    <section className="flex flex-col gap-1.5">
      <h2 className="text-[12px] text-faint">{t("generatedFiles.title", { count: files.length })}</h2>
      {htmlFiles.map(file => (
        <HtmlFileCard key={keyOf(file)} file={file} onOpen={onOpen} testId="html-artifact" />
      ))}
      {others.length > 0 && (
        <LazyRows items={others} rowHeight={34} placeholderOf={({ filePath }) => escapeHidden(filePath)}>
          {file => <FileRow key={keyOf(file)} file={file} onOpen={onOpen} />}
        </LazyRows>
      )}
    </section>
  )
}

const isHtml = ({ ext }: PreviewFile) => isHtmlExtension(ext)
const keyOf = ({ filePath, lastSeenIndex }: PreviewFile) => `${filePath}-${lastSeenIndex}`

const opensInFileManager = ({ ext }: PreviewFile) =>
  isBinaryDocumentExtension(ext) || isWordExtension(ext) || isPowerPointExtension(ext)

const canBeShown = (file: PreviewFile) =>
  isTextDiffable(file) || ["snapshot", "video", "audio"].includes(file.contentType)

function FileRow({ file, onOpen }: { file: PreviewFile; onOpen: (file: PreviewFile) => void }) {
  const { t } = useTranslation("chat")
  const { filePath, fileName, action } = file
  const inFolder = opensInFileManager(file)
  const lines = useMemo(() => (inFolder ? undefined : computeDiffStats(file)), [file, inFolder])
  return (
    <button
      type="button"
      title={filePath}
      disabled={!inFolder && !canBeShown(file)}
      onClick={() => (inFolder ? void revealPath(filePath) : onOpen(file))}
      className="flex h-[34px] w-full items-center gap-2.5 rounded-[9px] px-3 text-start -outline-offset-2 enabled:hover:bg-hover"
    >
      <FileTypeIcon {...file} className="shrink-0 text-faint" />
      <span className="max-w-3/5 shrink-0 truncate text-[13px]">{escapeHidden(fileName)}</span>
      <span className="min-w-0 flex-1 truncate font-mono text-[12px] text-faint">
        {filePath !== fileName && escapeHidden(filePath)}
      </span>
      {lines && <LineCounts {...lines} />}
      <span className="shrink-0 text-[12px] text-faint">
        {t(
          inFolder
            ? "generatedFiles.openFolder"
            : `generatedFiles.${action === "created" ? "created" : "modified"}`,
        )}
      </span>
    </button>
  )
}
