import { execFile } from "node:child_process"
import { readFile, stat } from "node:fs/promises"
import { promisify } from "node:util"
import { imageSize } from "image-size"

/**
 * The limits of the strictest large provider: 5 MB as base64, and this many pixels a side in a request with more than
 * 20 images. That is enough for the small print of a screenshot.
 */
const maxBytes = (5 * 1024 * 1024 * 3) / 4
export const maxSide = 2000

/** Formats that every provider accepts. */
export const commonTypes = ["image/png", "image/jpeg", "image/webp"]

type Image = {
  data: Uint8Array
  mediaType: string
  /**
   * The original size of a very long image that was scaled down, such as a screenshot of a whole chat: its text may be
   * illegible.
   */
  originalSize?: string
}

/** Caches converted images, since each step of a run sends them again. "original" if an image needs no conversion. */
const cache = new Map<string, Image | "original">()
const maxCached = 200

/**
 * Reads an image and converts it to what providers accept, since one above their limits would end the run. Returns
 * undefined if the file isn't an image. Throws if it is missing.
 */
export async function readImage(path: string, sideLimit = maxSide): Promise<Image | undefined> {
  const { mtimeMs, size } = await stat(path)
  const version = [path, mtimeMs, size, sideLimit].join()
  const cached = cache.get(version)
  if (cached && cached !== "original") return cached
  const data = await readFile(path)
  const { mediaType, side, isTurned, originalSize } = inspectImage(data)
  const isUsable =
    cached === "original" ||
    (data.length <= maxBytes &&
      side <= sideLimit &&
      !isTurned &&
      commonTypes.includes(mediaType) &&
      (mediaType === "image/jpeg" || !(await backgroundFor(data).catch(() => undefined))))
  const toJpeg = async () =>
    convertToJpeg(mediaType === "image/svg" ? await drawSvg(path, sideLimit) : data, sideLimit)
  const small = isUsable ? undefined : await toJpeg().catch(() => undefined)
  const image = small && {
    data: small,
    mediaType: "image/jpeg",
    originalSize: side > sideLimit ? originalSize : undefined,
  }
  // A drawing that can't be converted isn't tried again at each step: each time could take until the timeout.
  if (image || isUsable || mediaType === "image/svg") cache.set(version, image ?? "original")
  if (cache.size > maxCached) cache.delete(cache.keys().next().value!)
  return image ?? (mediaType ? { data, mediaType } : undefined)
}

/** Detects the format: file extensions are often wrong, and providers reject an image that doesn't match its type. */
function inspectImage(data: Uint8Array): {
  mediaType: string
  side: number
  isTurned: boolean
  originalSize?: string
} {
  try {
    const { width, height, type, orientation = 1 } = imageSize(data)
    const mediaType = `image/${type === "jpg" ? "jpeg" : type}`
    const side = Math.max(width, height)
    const originalSize = side > 3 * Math.min(width, height) ? `${width}x${height}` : undefined
    // Cameras only note the rotation in the metadata, which models ignore.
    return { mediaType, side, isTurned: orientation > 1, originalSize }
  } catch {
    return { mediaType: "", side: 0, isTurned: false }
  }
}

// Many phones write an invalid number into a JPEG's scan header, which viewers tolerate. `sharp` is loaded on first
// use, since that takes a while.
async function decode(data: Uint8Array) {
  const { default: sharp } = await import("sharp")
  sharp.block({ operation: ["VipsForeignLoadSvg"] })
  return sharp(data, { failOn: "none" })
}

/** Returns `sharp`'s options for an image that isn't larger than this. */
const within = (side: number) =>
  ({ width: side, height: side, fit: "inside", withoutEnlargement: true }) as const

const drawTimeoutMs = 10_000

/**
 * Converts an SVG to a PNG, in a process of its own: an SVG of a few lines can take hours to draw, and blocks a thread
 * until then. With all threads blocked, no file could be read any more.
 */
async function drawSvg(path: string, sideLimit: number): Promise<Uint8Array> {
  const size = JSON.stringify(within(sideLimit))
  const script = `import(${JSON.stringify(import.meta.resolve("sharp"))}).then(async ({ default: sharp }) =>
    process.stdout.write(await sharp(process.argv[1]).resize(${size}).png().toBuffer()))`
  const { stdout } = await promisify(execFile)(process.execPath, ["-e", script, path], {
    encoding: "buffer",
    maxBuffer: 64 * 1024 * 1024,
    timeout: drawTimeoutMs,
    killSignal: "SIGKILL",
  })
  return stdout
}

/**
 * Returns a background colour for a transparent image. Some servers drop the transparency, and the model then sees a
 * black logo on black, or noise. Returns undefined if at most the corners are transparent, as in a screenshot of a
 * window.
 */
async function backgroundFor(data: Uint8Array): Promise<string | undefined> {
  const image = await decode(data)
  if (!(await image.metadata()).hasAlpha) return undefined
  const side = 299
  const small = image.resize(side, side, { fit: "fill" }).toColourspace("srgb")
  const pixels = await small.raw().toBuffer()
  let [covered, outline, brightness] = [0, 0, 0]
  for (let at = 0; at < pixels.length; at += 4) {
    const opacity = pixels[at + 3]! / 255
    // Half-transparent pixels are the outline, which has to contrast. Black lines between white boxes need a white
    // background.
    const weight = opacity * (1 - opacity)
    covered += opacity
    outline += weight
    brightness += weight * pixels[at + 1]!
  }
  if (covered > 0.995 * side * side) return undefined
  return brightness > 170 * outline ? "#333" : "white"
}

async function convertToJpeg(data: Uint8Array, sideLimit: number): Promise<Uint8Array> {
  return await (await decode(data))
    .autoOrient()
    .resize(within(sideLimit))
    .flatten({ background: (await backgroundFor(data)) ?? "white" })
    .jpeg({ quality: 85 })
    .toBuffer()
}
