import { isAbsolute, resolve, win32 } from "node:path"
import { fileURLToPath } from "node:url"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { AttachmentError } from "./attachment-error.ts"

const maxReferenceLength = 4096

/**
 * Checks whether a text can name a file, without accessing anything: the text comes from the agent. Throws if it can't.
 */
export function validateAttachmentReference(text: unknown): string {
  const isValid =
    typeof text === "string" &&
    text.trim() !== "" &&
    text.length <= maxReferenceLength &&
    // A path on another machine: merely accessing it would send the user's name there.
    !/^(\\\\|\/\/)/.test(text) &&
    hasNoTraversal(text) &&
    hasNoTraversal(unescaped(text))
  if (!isValid) throw new AttachmentError("invalidReference")
  return text
}

const hasNoTraversal = (text: string) => !text.includes("\0") && !text.split(/[\\/]+/).includes("..")

/** Decodes percent-encoding. Any other percent sign belongs to the name, as in "100%.pdf". */
const unescaped = (text: string) =>
  text.replace(/%([0-9a-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

/** Returns the path that a valid reference names. A relative one starts at the base directory. */
export function referenceToPath(reference: string, baseDirectory: string): string {
  if (/^file:/i.test(reference)) return pathOfFileUrl(reference)
  const isWindowsPath = /^[a-z]:[\\/]/i.test(reference)
  if (/^[a-z][a-z0-9+.-]*:/i.test(reference) && !isWindowsPath) throw new AttachmentError("invalidReference")
  const path = expandTildePath(reference)
  return isAbsolute(path) || win32.isAbsolute(path) ? resolve(path) : resolve(baseDirectory, path)
}

function pathOfFileUrl(text: string): string {
  const url = URL.parse(text)
  if (!url || url.username || url.password || !["", "localhost"].includes(url.hostname)) {
    throw new AttachmentError("invalidReference")
  }
  url.hostname = ""
  try {
    return fileURLToPath(url)
  } catch {
    throw new AttachmentError("invalidReference")
  }
}
