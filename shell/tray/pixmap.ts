import { PNG } from "pngjs"
import type { NativeImage } from "../types.ts"

/** `pixels` has four bytes for each pixel: opacity, red, green and blue. */
export type Pixmap = [width: number, height: number, pixels: Buffer]

export async function toPixmap(image: NativeImage): Promise<Pixmap> {
  const { width, height, data } = PNG.sync.read(await image.toPNG())
  for (let at = 0; at < data.length; at += 4) data.writeUInt32BE(rgbaToArgb(data.readUInt32BE(at)), at)
  return [width, height, data]
}

const rgbaToArgb = (pixel: number) => ((pixel >>> 8) | (pixel << 24)) >>> 0
