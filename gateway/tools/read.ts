import { existsSync } from "node:fs"
import { readFile, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, extname, join } from "node:path"
import { z } from "zod"
import { damagedUtf8, decodeText, withoutByteOrderMark } from "./decode-text.ts"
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

/**
 * For copies of the user's files: a mistake may be noticed days later, and Linux empties /tmp when it starts. Without
 * mktemp, other users of the computer could read them.
 */
const copiesFolder =
  process.platform === "win32" ? tmpdir() : "the folder that `mktemp -d /var/tmp/copy.XXXX` makes"

/** The user isn't asked about this command. Without the second sentence, deleted words pass for the author's. */
const aboutDocuments =
  " `unzip -p a.docx word/document.xml | sed 's/<\\/w:p>/\\n/g; s/<[^>]*>//g'` prints a .docx. With tracked changes, " +
  "deleted words (<w:delText>) are among the others. Comments are in word/comments.xml."

/**
 * Instructions against faults seen with LibreOffice: old totals in a bill with a new amount, "MÃ¼ller", and a postcode
 * without its leading zero.
 */
const aboutWorkbooks =
  " After changing a cell in that XML, delete the stored results of all formulas, the <v> behind each <f>, and put " +
  'fullCalcOnLoad="1" into <calcPr>: programs go on showing them instead of calculating. openpyxl does both by itself. ' +
  "soffice takes a CSV for Windows-1252, drops leading zeros and rounds after 15 digits, unless told otherwise: " +
  '--infilter="CSV:44,34,76,1,2/2" reads commas (44), UTF-8 (76) and column 2 as text (2/2).'

/** Without keep_vba, openpyxl also marks the content as that of an .xlsx. */
const aboutMacros = " Load this one with keep_vba=True, or openpyxl drops its macros."

/** Instructions against faults seen with a list of marks: a mean with an old mark in it, and marks that were left out. */
const aboutOds =
  " An .ods is one, too. In its content.xml, equal cells beside each other are written once, with " +
  "table:number-columns-repeated. After changing a cell there, delete office:value and office:string-value behind " +
  "each table:formula: LibreOffice goes on showing them instead of calculating."

/** Seen with a bill that lost the company's logo. */
const aboutDrawings =
  " This one has drawings: openpyxl drops text boxes without a word, and pictures too if Pillow is missing. " +
  "Change the XML instead."

/** The open window doesn't show what the agent changes, and the user's next click on "Save" removes it. */
const aboutOpenDocument =
  " It is open in LibreOffice: before you change it, ask the user to save and close it."
const isOpenInLibreOffice = (file: string) => existsSync(join(dirname(file), `.~lock.${basename(file)}#`))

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
    if (!decoded) {
      const isWorkbook = /\.xls[xm]$/i.test(file)
      // The names in a zip file aren't compressed.
      const hasDrawings = isWorkbook && (await readFile(file)).includes("xl/drawings/drawing")
      throw new Error(
        `${file} is a binary file and no text. Get its words with a command: pdftotext does it for a PDF, ` +
          `without the comments in it, and .docx, .xlsx and .pptx are zip files with XML in them.` +
          (/\.docx$/i.test(file) ? aboutDocuments : "") +
          (isWorkbook ? aboutWorkbooks : "") +
          (/\.xlsm$/i.test(file) ? aboutMacros : "") +
          (/\.ods$/i.test(file) ? aboutOds : "") +
          (hasDrawings ? aboutDrawings : "") +
          (isOpenInLibreOffice(file) ? aboutOpenDocument : "") +
          ` Before you change the user's own file, copy it to ${copiesFolder}: nothing else brings it back.`,
      )
    }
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
