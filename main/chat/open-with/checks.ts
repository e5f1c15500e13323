import { posix, win32 } from "node:path"

export const openFailure = (code: string) => new Error(`attachment-open-with:${code}`)

/** Whether a value is a text without control characters. */
export const isPlainText = (value: unknown, maxLength: number): value is string =>
  typeof value === "string" && value.length <= maxLength && /^\P{Cc}+$/u.test(value)

export const isPath = (value: unknown) => isPlainText(value, 4096)

/** Returns the extension, or the name if there is none. Files for which it is the same open with the same programs. */
export function associationOf(path: string, platform: string): string {
  const { basename, extname } = platform === "win32" ? win32 : posix
  const name = basename(path).toLocaleLowerCase("en")
  return extname(name) || name
}
