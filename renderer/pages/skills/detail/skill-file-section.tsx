import { formatAttachmentSize } from "../../../chat-view/file-size.ts"
import { FileTypeIcon } from "../../../ui/file-type-icon.tsx"
import type { SkillFileEntry } from "./skill-files.ts"

interface SkillFileSectionProps {
  title: string
  description: string
  files: SkillFileEntry[]
  onOpen: (file: SkillFileEntry) => void
}

export const SkillFileSection = ({ title, description, files, onOpen }: SkillFileSectionProps) => (
  <section className="p-1.5">
    <h4 className="flex items-baseline gap-1.5 px-2 pt-1 pb-1 text-[12px] text-faint">
      <span className="font-medium text-[13px] text-ink">{title}</span>
      {files.length}
      <span className="ml-auto pl-2 text-right">{description}</span>
    </h4>
    {files.map(file => (
      <button
        key={file.filePath}
        type="button"
        title={file.filePath}
        onClick={() => onOpen(file)}
        className="flex h-[28px] w-full items-center gap-2 rounded-md px-2 text-left text-[13px] hover:bg-hover"
      >
        <FileTypeIcon {...file} className="shrink-0 text-muted" />
        <span className="min-w-0 flex-1 truncate">{file.relativePath}</span>
        <span className="text-[12px] text-faint tabular-nums">{formatAttachmentSize(file.size)}</span>
      </button>
    ))}
  </section>
)
