import { isUtf8 } from "node:buffer"
import { accessSync, constants, readFileSync, statSync } from "node:fs"
import { replaceFile } from "../core/files/replace-file.ts"
import { conversionAdvice, decodeText } from "./decode-text.ts"
import { readChunks } from "./large-text.ts"

/*
 * Tools read and write a file synchronously, without a pause in between: several chats can work in one folder, and what
 * one of them writes in the meantime would be lost.
 */

/**
 * Returns the mode of a file, or undefined if it doesn't exist. Throws for anything but an ordinary file, since a file
 * would replace it.
 */
export function modeOf(path: string): number | undefined {
  const info = statSync(path, { throwIfNoEntry: false })
  if (info?.isDirectory()) throw new Error(`${path} is a folder`)
  if (info && !info.isFile()) throw new Error(`${path} is no ordinary file`)
  return info && info.mode & 0o7777
}

/** Identifies the current state of a file, by time and size. Returns undefined for anything but an ordinary file. */
export function versionOf(path: string): string | undefined {
  const info = statSync(path, { throwIfNoEntry: false, bigint: true })
  return info?.isFile() ? `${info.mtimeNs}-${info.size}` : undefined
}

/** Reads a text that is to be changed. Throws if it isn't UTF-8: writing it back would ruin it. */
export function readEditableText(path: string): string {
  if (modeOf(path) === undefined) throw new Error(`${path} does not exist`)
  const bytes = readFileSync(path)
  if (isUtf8(bytes)) return bytes.toString("utf8")
  const encoding = decodeText(bytes)?.encoding
  throw new Error(`${path} is not a UTF-8 text${encoding ? `. ${conversionAdvice(encoding)}` : ""}`)
}

/** Bytes. A model is shown only parts of larger files. */
export const maxShownBytes = 20 * 1024 * 1024

/**
 * Returns the text of a file if a model can replace it, or undefined if it is too large, binary or in another encoding.
 */
export function replaceableText(path: string): string | undefined {
  const decoded = decodedFile(path)
  return decoded?.encoding === "UTF-8" ? decoded.text : undefined
}

/** Throws if a text isn't UTF-8: rewritten as UTF-8, Excel and other old programs would show it with wrong letters. */
export function rejectOtherEncoding(path: string) {
  const encoding = decodedFile(path)?.encoding
  if (encoding && encoding !== "UTF-8")
    throw new Error(`${path} is not a UTF-8 text. ${conversionAdvice(encoding)}`)
}

function decodedFile(path: string) {
  try {
    const info = statSync(path)
    // Reading a pipe or a device might never end.
    if (!info.isFile() || info.size > maxShownBytes) return undefined
    // Files in `/proc` have the size 0, whatever they contain, and `pagemap` would fill the memory.
    const [unannounced] = info.size ? [] : readChunks(path, 8)
    return unannounced ? undefined : decodeText(readFileSync(path))
  } catch {
    return undefined
  }
}

/**
 * Writes a file, which keeps its mode unless another one is given. `isAsRead` is called at the last moment, to check
 * that nobody else has saved the same file: on a slow network drive, there is time for that.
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

/**
 * Throws if a file is write-protected. Replacing a file needs no permission to write it, and root has that for every
 * file.
 */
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

/** Returns the line ending for new lines of a text: that of its first line. */
export const lineEnding = (text: string) => (/\r?\n/.exec(text)?.[0] === "\r\n" ? "\r\n" : "\n")
