import { readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { z } from "zod"
import { damagedUtf8, decodeText, withoutByteOrderMark } from "./decode-text.ts"
import { documentAdvice } from "./document-advice.ts"
import { resolvePath } from "./paths.ts"
import { readPart } from "./read-part.ts"
import { seenFile } from "./seen-files.ts"
import { lineEndsIn, type Piece, stripBase64 } from "./strip-base64.ts"
import { maxShownBytes, versionOf } from "./text-file.ts"
import { defineTool } from "./tool.ts"
import { truncateMiddle } from "./truncate-middle.ts"

/** Characters. A little less than the limit for the result of a call. */
const maxTextLength = 62 * 1024

const images: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".jfif": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".heic": "image/heic",
  ".heif": "image/heif",
  ".avif": "image/avif",
  ".tif": "image/tiff",
  ".tiff": "image/tiff",
}

function encodingNote(encoding: string): string {
  if (encoding.startsWith("UTF")) return ""
  if (encoding === damagedUtf8) return "[Some letters of this text are damaged and show as �.]\n"
  return `[This text isn't UTF-8 and was taken for ${encoding}: if its letters are wrong, it is in another encoding.]\n`
}

export const read = defineTool({
  name: "read",
  description:
    "Reads a text file whole, or `limit` lines from the line `offset` (the first is 1). Shows a picture. Of a " +
    "long text the middle is left out.",
  input: z.object({
    path: z.string(),
    offset: z.int().min(1).optional(),
    limit: z.int().min(1).optional(),
  }),
  kind: "read",
  title: input => input.path,
  paths: input => [input.path],
  async run({ path, offset = 1, limit }, { cwd }) {
    const file = resolvePath(path, cwd)
    const mimeType = images[extname(file).toLowerCase()]
    if (mimeType) {
      // Checked here, so that a missing image fails this call, and not the next request to the model.
      await sizeOf(file)
      return {
        content: [
          { type: "text", text: `Picture ${file}` },
          { type: "image", path: file, mimeType },
        ],
      }
    }
    const version = versionOf(file)
    const isLarge = (await sizeOf(file)) > maxShownBytes
    const decoded = isLarge ? await readPart(file, offset, limit) : decodeText(await readFile(file))
    if (!decoded) throw new Error(`${file} is a binary file and no text.${await documentAdvice(file)}`)
    const said = withoutByteOrderMark(decoded.text)
    const text = shownOf(isLarge ? said : partOf(file, said, offset, limit), offset)
    const restOf = text === said && !isLarge ? undefined : version
    return {
      content: [
        { type: "text", text: said || isLarge ? encodingNote(decoded.encoding) + text : `${file} is empty` },
      ],
      details: { seen: seenFile(file, restOf, version) },
    }
  },
})

function partOf(file: string, text: string, offset: number, limit?: number): string {
  const lines = text.split("\n")
  if (offset > lines.length) throw new Error(`${file} has only ${lines.length} lines`)
  return lines.slice(offset - 1, limit && offset - 1 + limit).join("\n")
}

/** Shortens a long text by whole lines in the middle, and names them, so that the next call can request them. */
function shownOf(text: string, first: number): string {
  const pieces = stripBase64(text, first)
  const shown = pieces.map(piece => piece.text).join("\n")
  if (shown.length <= maxTextLength) return shown
  const begins = shown.lastIndexOf("\n", maxTextLength / 2)
  const ends = shown.indexOf("\n", shown.length - maxTextLength / 2)
  if (begins < 0 || ends < 0) return truncateMiddle(shown, maxTextLength)
  const [from, to] = [lineAt(pieces, begins + 1), lineAt(pieces, ends + 1) - 1]
  const note = `[… lines ${from} to ${to} are left out: read them with offset and limit …]`
  return `${shown.slice(0, begins)}\n${note}${shown.slice(ends)}`
}

/** Returns the line number of a character, counted in the pieces when they are joined with line feeds. */
function lineAt(pieces: Piece[], place: number): number {
  let placeInPiece = place
  for (const { text, line } of pieces) {
    if (placeInPiece <= text.length) return line + lineEndsIn(text.slice(0, placeInPiece))
    placeInPiece -= text.length + 1
  }
  throw new RangeError(`The text has no character ${place}`)
}

async function sizeOf(path: string): Promise<number> {
  const info = await stat(path)
  if (info.isDirectory()) throw new Error(`${path} is a folder: list shows what is in it`)
  if (!info.isFile()) throw new Error(`${path} is no ordinary file`)
  return info.size
}
