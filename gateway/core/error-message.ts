import { constants } from "node:os"
import { stateDir } from "./paths.ts"

/** Returns an error's message, or a plain sentence for the codes of the file system. */
export function messageOf(error: unknown): string {
  const { code, errno, path, message } = Object(error) as Partial<NodeJS.ErrnoException>
  // Node reports an exceeded disk quota as an unknown error, so only `errno` identifies it.
  if (code === "ENOSPC" || errno === -constants.errno.EDQUOT) return `The disk is full: ${path ?? stateDir()}`
  if (code === "ENOENT" && path) return `${path} does not exist`
  if (code === "ENOTDIR" && path) return `${path} is no folder`
  if (code === "EROFS" && path) return `The disk can only be read: ${path}`
  if ((code === "EACCES" || code === "EPERM") && path) return `No permission for ${path}`
  return message || String(error)
}
