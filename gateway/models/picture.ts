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

type Picture = {
  data: Uint8Array
  mediaType: string
  /** In pixels, of a long one that became smaller: a screenshot of a whole chat can't be read then. */
  longFrom?: string
}

/** What became of the latest ones, nothing for one that is fine as it is: each step of a run sends them again. */
const known = new Map<string, Picture | undefined>()
const mostKept = 200

/**
 * A picture as providers take it: one above their limits would end the run. Nothing for a file that holds none; throws
 * when it is gone.
 */
export async function readPicture(path: string, longest = longestSide): Promise<Picture | undefined> {
  const { mtimeMs, size } = await stat(path)
  const version = [path, mtimeMs, size, longest].join()
  const made = known.get(version)
  if (made) return made
  const wasFine = known.has(version)
  const data = await readFile(path)
  const { mediaType, side, isTurned, longFrom } = look(data)
  const isFine =
    wasFine ||
    (data.length <= mostBytes &&
      side <= longest &&
      !isTurned &&
      usualTypes.includes(mediaType) &&
      (mediaType === "image/jpeg" || !(await groundFor(data).catch(() => undefined))))
  const small = isFine ? undefined : await shrink(data, longest).catch(() => undefined)
  const picture = small && {
    data: small,
    mediaType: "image/jpeg",
    longFrom: side > longest ? longFrom : undefined,
  }
  if (isFine || picture) known.set(version, picture)
  if (known.size > mostKept) known.delete(known.keys().next().value!)
  return picture ?? (mediaType ? { data, mediaType } : undefined)
}

/** Files often have a wrong ending, and providers refuse a picture that is not what it is called. */
function look(data: Uint8Array): { mediaType: string; side: number; isTurned: boolean; longFrom?: string } {
  try {
    const { width, height, type, orientation = 1 } = imageSize(data)
    const mediaType = `image/${type === "jpg" ? "jpeg" : type}`
    const side = Math.max(width, height)
    const longFrom = side > 3 * Math.min(width, height) ? `${width}x${height}` : undefined
    // A camera held upright only notes it beside the picture, where models don't look.
    return { mediaType, side, isTurned: orientation > 1, longFrom }
  } catch {
    return { mediaType: "", side: 0, isTurned: false }
  }
}

// Many phones write a wrong number into a photo that every program shows. The decoder takes its time to load.
const decode = async (data: Uint8Array) => (await import("sharp")).default(data, { failOn: "none" })

/**
 * What a transparent picture is put on: some servers leave transparency out, and the model then sees a black logo on
 * black, or noise. Nothing for a picture that is transparent at most at its corners, as a window's is.
 */
async function groundFor(data: Uint8Array): Promise<string | undefined> {
  const picture = await decode(data)
  if (!(await picture.metadata()).hasAlpha) return undefined
  const side = 299
  const small = picture.resize(side, side, { fit: "fill" }).toColourspace("srgb")
  const pixels = await small.raw().toBuffer()
  let [covered, outline, brightness] = [0, 0, 0]
  for (let at = 0; at < pixels.length; at += 4) {
    const opacity = pixels[at + 3]! / 255
    // Half transparent is what borders on the ground. Black lines between white boxes need a white one.
    const weight = opacity * (1 - opacity)
    covered += opacity
    outline += weight
    brightness += weight * pixels[at + 1]!
  }
  if (covered > 0.995 * side * side) return undefined
  return brightness > 170 * outline ? "#333" : "white"
}

async function shrink(data: Uint8Array, longest: number): Promise<Uint8Array> {
  return await (await decode(data))
    .autoOrient()
    .resize({ width: longest, height: longest, fit: "inside", withoutEnlargement: true })
    .flatten({ background: (await groundFor(data)) ?? "white" })
    .jpeg({ quality: 85 })
    .toBuffer()
}
