import { readFile, stat } from "node:fs/promises"
import { imageSize } from "image-size"

/**
 * What the strictest of the large providers takes: 5 MB, counted as they are sent, and so many pixels a side in a
 * request with more than 20 pictures. It is enough for the small print of a screenshot.
 */
const mostBytes = (5 * 1024 * 1024 * 3) / 4
export const longestSide = 2000

/** Those that every provider takes. */
export const usualTypes = ["image/png", "image/jpeg", "image/webp"]

type Picture = { data: Uint8Array; mediaType: string }

/** Those that had to be made smaller: each step of a run sends them again. */
const smaller = new Map<string, Picture>()
const mostKept = 200

/**
 * A picture as providers take it: one above their limits would end the run. Nothing for a file that holds none; throws
 * when it is gone.
 */
export async function readPicture(path: string, longest = longestSide): Promise<Picture | undefined> {
  const { mtimeMs, size } = await stat(path)
  const version = [path, mtimeMs, size, longest].join()
  const known = smaller.get(version)
  if (known) return known
  const data = await readFile(path)
  const { mediaType, side, isTurned } = look(data)
  const isFine = data.length <= mostBytes && side <= longest && !isTurned && usualTypes.includes(mediaType)
  const small = !isFine && (await shrink(data, longest).catch(() => undefined))
  if (!small) return mediaType ? { data, mediaType } : undefined
  const picture = { data: small, mediaType: "image/jpeg" }
  smaller.set(version, picture)
  if (smaller.size > mostKept) smaller.delete(smaller.keys().next().value!)
  return picture
}

/** Files often have a wrong ending, and providers refuse a picture that is not what it is called. */
function look(data: Uint8Array): { mediaType: string; side: number; isTurned: boolean } {
  try {
    const { width, height, type, orientation = 1 } = imageSize(data)
    const mediaType = `image/${type === "jpg" ? "jpeg" : type}`
    // A camera held upright only notes it beside the picture, where models don't look.
    return { mediaType, side: Math.max(width, height), isTurned: orientation > 1 }
  } catch {
    return { mediaType: "", side: 0, isTurned: false }
  }
}

/** The decoder takes its time to load, and few pictures need it. */
async function shrink(data: Uint8Array, longest: number): Promise<Uint8Array> {
  const { default: sharp } = await import("sharp")
  return await sharp(data)
    .autoOrient()
    .resize({ width: longest, height: longest, fit: "inside", withoutEnlargement: true })
    .flatten({ background: "white" })
    .jpeg({ quality: 85 })
    .toBuffer()
}
