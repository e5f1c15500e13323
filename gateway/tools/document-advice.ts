import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"

/**
 * How to get the text of a document, and how to change it without the faults that were seen: an outdated total,
 * "MÃ¼ller", a postcode without its leading zero, or deleted words that were taken for current ones.
 */
const advice: [name: RegExp, text: string][] = [
  [/\.pdf$/i, "`pdftotext` prints its words, without the comments in it."],
  [/\.(docx|xls[xm]|pptx|od[pst])$/i, "It is a zip file with XML in it."],
  [
    /\.docx$/i,
    // This command needs no permission, since `runsUnasked` accepts it.
    "`unzip -p a.docx word/document.xml | sed 's/<\\/w:p>/\\n/g; s/<[^>]*>//g'` prints its words. With tracked changes, " +
      "deleted ones (<w:delText>) are among them. Comments are in word/comments.xml.",
  ],
  [
    /\.xls[xm]$/i,
    "After changing a cell in that XML, delete the stored results of all formulas, the <v> behind each <f>, and put " +
      'fullCalcOnLoad="1" into <calcPr>: programs go on showing them instead of calculating. openpyxl does both by ' +
      "itself. soffice takes a CSV for Windows-1252, drops leading zeros and rounds after 15 digits, unless told " +
      'otherwise: --infilter="CSV:44,34,76,1,2/2" reads commas (44), UTF-8 (76) and column 2 as text (2/2).',
  ],
  // Without keep_vba, openpyxl also marks the content as that of an .xlsx.
  [/\.xlsm$/i, "Load this one with keep_vba=True, or openpyxl drops its macros."],
  [
    /\.ods$/i,
    "In its content.xml, equal cells beside each other are written once, with table:number-columns-repeated. After " +
      "changing a cell there, delete office:value and office:string-value behind each table:formula: LibreOffice goes " +
      "on showing them instead of calculating.",
  ],
]

/** Seen with a bill that lost the company's logo. */
const aboutDrawings =
  "This one has drawings: openpyxl drops text boxes without a word, and pictures too if Pillow is missing. Change the " +
  "XML instead."

/** The open window doesn't show what the agent changes, and the user's next click on "Save" removes it. */
const aboutOpenDocument =
  "It is open in LibreOffice: before you change it, ask the user to save and close it."

/** Returns instructions for a model that can't read a document as text, each with a space in front. */
export async function documentAdvice(file: string): Promise<string> {
  const texts = advice.flatMap(([name, text]) => (name.test(file) ? text : []))
  if (!texts.length) texts.push("Get its words with a command.")
  // The names in a zip file aren't compressed.
  if (/\.xls[xm]$/i.test(file) && (await readFile(file)).includes("xl/drawings/drawing"))
    texts.push(aboutDrawings)
  if (existsSync(join(dirname(file), `.~lock.${basename(file)}#`))) texts.push(aboutOpenDocument)
  return texts.map(text => ` ${text}`).join("")
}
