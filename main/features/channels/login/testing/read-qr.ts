import jsqr from "jsqr"
import { PNG } from "pngjs"

/** Reads a QR code from an image, as a phone does. `image` is a PNG in Base64, or its data URL. */
export function readQr(image: string): string | undefined {
  const { data, width, height } = PNG.sync.read(Buffer.from(image.replace(/^.*,/, ""), "base64"))
  return jsqr.default(new Uint8ClampedArray(data), width, height)?.data
}
