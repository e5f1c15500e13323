import { readFile } from "node:fs/promises"
import type { NativeImageClass, NativeImage as NativeImageShape } from "../types.ts"

interface Size {
  width: number
  height: number
}

/**
 * Loads `sharp` on first use, since that takes a while and not every start needs it. Ignores warnings: many phones
 * write an invalid number into a photo that every program shows. An SVG counts as damaged, whatever its extension: it
 * can be endless work, and with all threads busy, no file could be read any more.
 */
async function decode(bytes: Buffer) {
  const { default: sharp } = await import("sharp")
  sharp.block({ operation: ["VipsForeignLoadSvg"] })
  return sharp(bytes, { failOn: "error" })
}

class NativeImage implements NativeImageShape {
  #bytes: Buffer
  #size: Size
  #isPng: boolean

  constructor(bytes: Buffer = Buffer.alloc(0), size: Size = { width: 0, height: 0 }, isPng = false) {
    this.#bytes = bytes
    this.#size = size
    this.#isPng = isPng
  }

  isEmpty = () => !this.#size.width
  getSize = () => ({ ...this.#size })

  async resize(size: Partial<Size>): Promise<NativeImage> {
    if (this.isEmpty()) return this
    const scaled = (await decode(this.#bytes)).autoOrient().resize(size).png()
    const { data, info } = await scaled.toBuffer({ resolveWithObject: true })
    return new NativeImage(data, { width: info.width, height: info.height }, true)
  }

  async toPNG(): Promise<Buffer> {
    if (this.isEmpty() || this.#isPng) return this.#bytes
    return (await decode(this.#bytes)).autoOrient().png().toBuffer()
  }

  async toDataURL(): Promise<string> {
    return `data:image/png;base64,${(await this.toPNG()).toString("base64")}`
  }

  setTemplateImage(): void {
    throw new Error("Template images are not supported on this platform.")
  }
}

/**
 * Reads a PNG image without `sharp`, which would take 10 MB until the application ends: the tray's icon is read at each
 * start. Returns undefined for any other image.
 */
async function readPng(bytes: Buffer): Promise<NativeImage | undefined> {
  const { PNG } = await import("pngjs")
  try {
    const { width, height } = PNG.sync.read(bytes)
    return new NativeImage(bytes, { width, height }, true)
  } catch {
    return undefined
  }
}

export const nativeImage: NativeImageClass = {
  createEmpty: () => new NativeImage(),

  async createFromPath(path) {
    const bytes = await readFile(path).catch(() => Buffer.alloc(0) as Buffer)
    return (await readPng(bytes)) ?? nativeImage.createFromBuffer(bytes)
  },

  /** Returns an empty image if the bytes can't be decoded, even if they begin like an image. */
  async createFromBuffer(bytes) {
    if (!bytes.length) return new NativeImage()
    try {
      const { autoOrient } = await (await decode(bytes)).metadata()
      await (await decode(bytes)).resize(1, 1).raw().toBuffer()
      return new NativeImage(bytes, autoOrient)
    } catch {
      return new NativeImage()
    }
  },
}
