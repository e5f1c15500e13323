import { stateDir } from "../config/paths.ts"

/** Texts by which the application knows a lost connection; in a failure they would start a recovery. */
const misread: [RegExp, string][] = [
  [/internal error/gi, "internal fault"],
  [/ECONNRESET/gi, "connection lost"],
  [/connection closed/gi, "connection ended"],
  [/transport disconnected/gi, "transport lost"],
]

/** What went wrong, in words for the user. */
export function failureText(error: unknown): string {
  const { code, path, message } = error as NodeJS.ErrnoException
  if (code === "ENOSPC" || code === "EDQUOT") return `The disk is full: ${path ?? stateDir()}`
  if (code === "ENOENT" && path) return `${path} does not exist`
  if ((code === "EACCES" || code === "EPERM" || code === "EROFS") && path) return `No permission for ${path}`
  const text = message || String(error)
  return misread.reduce((current, [pattern, plain]) => current.replace(pattern, plain), text)
}
