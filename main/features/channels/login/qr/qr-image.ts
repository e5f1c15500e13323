import { create } from "qrcode"
import { encodeRgbaPng } from "./png.ts"

/** Pixels. A module is one of the squares that make up the code. */
const moduleSize = 6
/** Modules. Readers need this white border to find the code. */
const margin = 4
const black = Buffer.from([0, 0, 0, 255])

/** Draws a text as a QR code. Returns a PNG in Base64. */
export function renderQrPngBase64(text: string): string {
  const { modules } = create(text, { errorCorrectionLevel: "L" })
  const width = (modules.size + 2 * margin) * moduleSize
  const pixels = Buffer.alloc(width * width * black.length, 255)
  const paint = (row: number, column: number) => {
    const [top, left] = [(row + margin) * moduleSize, (column + margin) * moduleSize]
    for (let y = top; y < top + moduleSize; y++) {
      const start = (y * width + left) * black.length
      pixels.fill(black, start, start + moduleSize * black.length)
    }
  }
  for (let row = 0; row < modules.size; row++) {
    for (let column = 0; column < modules.size; column++) if (modules.get(row, column)) paint(row, column)
  }
  return encodeRgbaPng(pixels, width, width).toString("base64")
}

export const renderQrDataUrl = (text: string) => `data:image/png;base64,${renderQrPngBase64(text)}`
