import type { SheetRow } from "./workbook.ts"

const narrowest = 64
const widest = 320

/** Counts Chinese, Japanese and Korean characters twice, since they are twice as wide. */
const lengthOf = (text: string) => text.length + (text.match(/[\u2e80-\uffdc]/g)?.length ?? 0)

/** Returns the width of each column in pixels, by its longest text. */
export function columnWidths(rows: readonly SheetRow[], columnCount: number): number[] {
  const widths = new Array<number>(columnCount).fill(narrowest)
  for (const { texts } of rows) {
    for (const [column, text] of texts.entries()) {
      const width = Math.min(widest, 18 + 7.5 * lengthOf(text.slice(0, 50)))
      if (width > widths[column]!) widths[column] = Math.ceil(width)
    }
  }
  return widths
}
