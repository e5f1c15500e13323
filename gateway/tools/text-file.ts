import { isUtf8 } from "node:buffer"
import { accessSync, constants, readFileSync, statSync } from "node:fs"
import { replaceFile } from "../core/files/write-file-atomic.ts"
import { decodeText, howToConvert } from "./decode-text.ts"

/*
 * Tools change a file without a pause between reading and writing it: several chats can work in one folder, and
 * what one of them writes in between would be lost.
 */

/** The mode of a file, nothing when there is none. What is no file is refused: it would be replaced by one. */
export function modeOf(path: string): number | undefined {
  const info = statSync(path, { throwIfNoEntry: false })
  if (info?.isDirectory()) throw new Error(`${path} is a folder`)
  if (info && !info.isFile()) throw new Error(`${path} is no ordinary file`)
  return info && info.mode & 0o7777
}

/** Tells one state of a file from the next; nothing for what is no file. */
export function versionOf(path: string): string | undefined {
  const info = statSync(path, { throwIfNoEntry: false, bigint: true })
  return info?.isFile() ? `${info.mtimeNs}-${info.size}` : undefined
}

/** Reads a text to be changed. A file in another encoding is refused: writing it back would ruin it. */
export function readText(path: string): string {
  if (modeOf(path) === undefined) throw new Error(`${path} does not exist`)
  const bytes = readFileSync(path)
  if (isUtf8(bytes)) return bytes.toString("utf8")
  const encoding = decodeText(bytes)?.encoding
  throw new Error(`${path} is not a UTF-8 text${encoding ? `. ${howToConvert(encoding)}` : ""}`)
}

/** In bytes: longer files are not shown to a model. */
export const largestShown = 20 * 1024 * 1024

/** The text of a file that a model can replace. Nothing for a longer one, a binary file or another encoding. */
export function shownText(path: string): string | undefined {
  try {
    if (statSync(path).size > largestShown) return undefined
    const decoded = decodeText(readFileSync(path))
    return decoded?.encoding === "UTF-8" ? decoded.text : undefined
  } catch {
    return undefined
  }
}

/**
 * Writes a file, which keeps its mode unless another is given. `isAsRead` is asked at the last moment: on a slow network
 * drive somebody else has the time to save the same file.
 */
export function saveFile(
  path: string,
  content: string | Buffer,
  mode = modeOf(path),
  isAsRead?: (target: string) => boolean,
) {
  requireWritable(path)
  if (replaceFile(path, content, { mode, mayReplace: isAsRead })) return
  throw new Error(`${path} has just been changed by somebody else, and was left so: read it again.`)
}

/** Taking the place of a write-protected file needs no right to write it, and root has that right for every file. */
export function requireWritable(path: string) {
  const mode = modeOf(path)
  if (mode === undefined || (mode & 0o222 && mayWrite(path))) return
  throw new Error(`${path} is write-protected. Change that only if the user wants it.`)
}

function mayWrite(path: string): boolean {
  try {
    accessSync(path, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/** The line ending that new lines of a text should have. */
export const lineEnding = (text: string) => (/\r?\n/.exec(text)?.[0] === "\r\n" ? "\r\n" : "\n")
