import { Archive, File, FileText, Film, Folder, type LucideIcon, Music } from "lucide-react"

export const folderMimeType = "application/x-directory"

const icons: [RegExp, LucideIcon][] = [
  [/^application\/x-directory$/, Folder],
  [/^video\//, Film],
  [/^audio\//, Music],
  [/^(?:text\/|application\/(?:json|xml)$)/, FileText],
  [/zip|compressed|archive|tar|rar|7z/, Archive],
  [/^application\/pdf$/, FileText],
]

export const fileIcon = (mimeType: string): LucideIcon =>
  icons.find(([form]) => form.test(mimeType))?.[1] ?? File
