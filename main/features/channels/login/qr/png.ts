import { crc32, deflateSync } from "node:zlib"

const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
const bytesPerPixel = 4
/** Eight bits each for red, green, blue and alpha, and no interlacing. */
const format = [8, 6, 0, 0, 0]

/** Encodes pixels, which are stored row by row, as a PNG file. */
export function encodeRgbaPng(pixels: Buffer, width: number, height: number): Buffer {
  const header = Buffer.alloc(8)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  const unfiltered = Buffer.alloc(1)
  const rowLength = width * bytesPerPixel
  const rows = Array.from({ length: height }, (_, row) => [
    unfiltered,
    pixels.subarray(row * rowLength, (row + 1) * rowLength),
  ])
  return Buffer.concat([
    signature,
    pngChunk("IHDR", Buffer.from([...header, ...format])),
    pngChunk("IDAT", deflateSync(Buffer.concat(rows.flat()))),
    pngChunk("IEND", Buffer.alloc(0)),
  ])
}

function pngChunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  checksum.writeUInt32BE(crc32(content))
  return Buffer.concat([length, content, checksum])
}
