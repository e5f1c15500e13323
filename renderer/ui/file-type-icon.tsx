import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FileText,
  FileVideoCamera,
  Folder,
  type LucideIcon,
} from "lucide-react"
import { folderMimeType } from "../files/file-types.ts"

interface FileType {
  /** The kind of content, such as "document" or "code". */
  contentType?: string
  mimeType: string
  ext?: string
}

/** The first match applies. */
const icons: [LucideIcon, fits: (type: FileType) => boolean][] = [
  [Folder, type => type.mimeType === folderMimeType],
  [FileImage, type => type.contentType === "snapshot" || type.mimeType.startsWith("image/")],
  [FileVideoCamera, type => type.contentType === "video" || type.mimeType.startsWith("video/")],
  [FileMusic, type => type.contentType === "audio" || type.mimeType.startsWith("audio/")],
  [FileText, type => type.contentType === "document"],
  [FileCode, type => type.contentType === "code"],
  [FileText, type => /^(?:text\/|application\/(?:json|xml|pdf)$)/.test(type.mimeType)],
  [FileArchive, type => /(?:zip|tar|gz|7z|rar)$/i.test(type.ext ?? "")],
  [FileArchive, type => /zip|compressed|archive|tar|rar|7z/.test(type.mimeType)],
]

/** Returns the icon of a file. The optional fields can be omitted if they are unknown. */
export const fileIcon = (type: FileType): LucideIcon => icons.find(([, fits]) => fits(type))?.[0] ?? File

export function FileTypeIcon({ className, ...type }: FileType & { className?: string }) {
  const Icon = fileIcon(type)
  return <Icon size={14} aria-hidden className={className} />
}
