import { constants } from "node:os"

/**
 * Converts any value to a string. Never throws, although some objects can't be converted: neither a log line nor a
 * response may fail for that.
 */
export function textOf(value: unknown): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

/** Whether the disk is full or the user's quota on it is exceeded. Node has no code for the latter, only "UNKNOWN". */
export function isDiskFull(error: unknown): boolean {
  const { code, errno } = Object(error) as Partial<NodeJS.ErrnoException>
  return code === "ENOSPC" || errno === -constants.errno.EDQUOT
}

/** Returns the message of whatever was thrown, and plain words in place of the disk's error codes. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return textOf(error)
  const { code, path, syscall } = error as NodeJS.ErrnoException
  const inWords = (trouble: string) => [trouble, path].filter(Boolean).join(": ")
  // The limit for watched files has the same code as a full disk.
  if (isDiskFull(error) && syscall !== "watch") return inWords("The disk is full")
  // A file server replaces no file that a colleague's program keeps open.
  if (code === "EEXIST" && syscall === "rename") return inWords("Somebody else has the file open")
  return code === "EROFS" ? inWords("The disk can only be read") : textOf(error.message)
}

/** Returns a string as it is, and "" for any other value. */
export const stringOrEmpty = (value: unknown): string => (typeof value === "string" ? value : "")

/** Returns a string without whitespace around it, or undefined if it is empty or no string. */
export const trimmedText = (value: unknown): string | undefined => stringOrEmpty(value).trim() || undefined

/** Returns the trimmed text of a request's field. Throws if it is missing or empty. */
export function requiredText(field: string, value: unknown): string {
  const text = trimmedText(value)
  if (!text) throw new Error(`${field} is required`)
  return text
}
