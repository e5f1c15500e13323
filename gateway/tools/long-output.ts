import { randomUUID } from "node:crypto"
import { appendFileSync, existsSync, mkdirSync, readdirSync, rmSync, statSync } from "node:fs"
import { join } from "node:path"
import { stripVTControlCharacters } from "node:util"
import { statePath } from "../core/paths.ts"

const maxHeadLength = 4 * 1024
const maxTailLength = 20 * 1024
const maxWholeLength = maxHeadLength + maxTailLength
const maxLineLength = 64 * 1024
/** Bytes. */
const maxFileBytes = 10 * 1024 * 1024
const retentionMs = 7 * 24 * 60 * 60_000

const folder = () => statePath("outputs")

/** Collects the output of a command: the beginning and the end, and all of it in a file if there is more. */
export function collectOutput() {
  const file = join(folder(), `${randomUUID().slice(0, 8)}.txt`)
  let size = 0
  let length = 0
  let beginning = ""
  let end = ""
  /** The last line, as long as it is incomplete. */
  let line = ""

  function take(text: string) {
    const wasShort = length <= maxWholeLength
    length += text.length
    beginning += text.slice(0, maxHeadLength - beginning.length)
    end += text
    if (length <= maxWholeLength) return
    appendToFile(wasShort ? end : text)
    end = end.slice(-maxTailLength)
  }

  function appendToFile(text: string) {
    size += Buffer.byteLength(text)
    if (size > maxFileBytes) return
    try {
      mkdirSync(folder(), { recursive: true, mode: 0o700 })
      appendFileSync(file, text, { mode: 0o600 })
    } catch {
      // A full disk is no reason to end the command.
      size = Infinity
    }
  }

  return {
    add(text: string) {
      const next = text.lastIndexOf("\n") + 1
      if (next) take(asShown(line + text.slice(0, next)))
      line = next ? text.slice(next) : line + text
      if (line.length > maxLineLength) line = asShown(line) + (line.endsWith("\r") ? "\r" : "")
      if (line.length <= maxLineLength) return
      take(line)
      line = ""
    },
    /** Returns the end of what a terminal would show now. */
    latest: (maxLength: number) => (end + asShown(line)).slice(-maxLength),
    /** Returns the text for the model, at the end of the output. */
    result() {
      take(asShown(line))
      line = ""
      if (length <= maxWholeLength) return end
      const what = size > maxFileBytes ? "Its first part" : "The whole output"
      const rest = existsSync(file) ? ` ${what} can be searched and read in ${file}` : ""
      // Removes the partial lines beside the gap, which could be taken for whole ones.
      const [first, last] = [beginning.replace(/\n.{0,500}$/, ""), end.replace(/^.{0,500}\n/, "")]
      return `${first}\n[… The middle is left out.${rest} …]\n${last}`
    },
  }
}

/**
 * Finds the escape sequence (OSC) of a window's title or a link's URL, or only its beginning. Node's own pattern would
 * search all of the text for the end of each, which takes minutes if thousands have none.
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin and end a title.
const titles = /\x1b\]([^\x07\x1b\x9c\n]*(\x07|\x1b\\|\x9c))?/g

/** Returns what a terminal would show in the end: a progress bar overwrites its line again and again. */
const asShown = (output: string) =>
  // Replaces each title with another sequence: without one, the text around it could form a new title.
  stripVTControlCharacters(output.replace(titles, "\u001b[m"))
    .replace(/(?<!\r)\r+(?=\n|$)/g, "")
    // With `^` and the flag `m`, each U+2028 would begin a line.
    .replace(/(?<![^\n])[^\n]*\r/g, "")
    .replace(/[^\P{Cc}\t\n]/gu, "")

/** Deletes the stored outputs that are older than a week. */
export function dropOldOutputs() {
  for (const name of existsSync(folder()) ? readdirSync(folder()) : []) {
    const file = join(folder(), name)
    // The file may have been deleted in the meantime.
    const changedMs = statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity
    if (Date.now() - changedMs > retentionMs) rmSync(file, { force: true })
  }
}
