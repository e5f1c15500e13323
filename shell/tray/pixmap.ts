import sharp from "sharp"
import type { NativeImage } from "../types.ts"

/** Width, height, and for each pixel opacity, red, green and blue. */
export type Pixmap = [width: number, height: number, pixels: Buffer]

export async function pixmap(image: NativeImage): Promise<Pixmap> {
  const decoded = sharp(await image.toPNG()).ensureAlpha()
  const { data, info } = await decoded.raw().toBuffer({ resolveWithObject: true })
  for (let at = 0; at < data.length; at += 4) data.writeUInt32BE(rgbaToArgb(data.readUInt32BE(at)), at)
  return [info.width, info.height, data]
}

const rgbaToArgb = (pixel: number) => ((pixel >>> 8) | (pixel << 24)) >>> 0
