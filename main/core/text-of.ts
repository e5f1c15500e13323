import { constants } from "node:os"

/** Any value as plain text. Some objects refuse even that, and neither a log line nor a reply may fail for it. */
export function textOf(value: unknown): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

/** Node has no name of its own for a full quota: it calls it an unknown error. */
export function isDiskFull(error: unknown): boolean {
  const { code, errno } = Object(error) as Partial<NodeJS.ErrnoException>
  return code === "ENOSPC" || errno === -constants.errno.EDQUOT
}

/** What went wrong, whatever was thrown, in plain words where the disk speaks in codes. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return textOf(error)
  const { code, path, syscall } = error as NodeJS.ErrnoException
  const inWords = (trouble: string) => [trouble, path].filter(Boolean).join(": ")
  // A limit for watched files has the code of a full disk.
  if (isDiskFull(error) && syscall !== "watch") return inWords("The disk is full")
  return code === "EROFS" ? inWords("The disk can only be read") : textOf(error.message)
}

/** A text as it stands, and "" for anything else. */
export const textIn = (value: unknown): string => (typeof value === "string" ? value : "")

/** A text without the blanks around it. Nothing when none is left, or for anything else. */
export const trimmedText = (value: unknown): string | undefined => textIn(value).trim() || undefined

/** The text in a field of a request that can't do without it. */
export function requiredText(field: string, value: unknown): string {
  const text = trimmedText(value)
  if (!text) throw new Error(`${field} is required`)
  return text
}
