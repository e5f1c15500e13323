import { readFile, stat } from "node:fs/promises"
import { imageSize } from "image-size"
import type { ImageBlock } from "../protocol/messages.ts"

/** What the strictest of the large providers takes: 5 MB, counted as they are sent, and so many pixels a side. */
const mostBytes = (5 * 1024 * 1024 * 3) / 4
const longestSide = 8000

/** Enough for the small print of a screenshot. */
const smallSide = 2000

type Picture = { data: Uint8Array; mediaType: string }

/** Those that had to be made smaller: each step of a run sends them again. */
const smaller = new Map<string, Picture>()
const mostKept = 20

/** A picture as providers take it: one above their limit would end the run. Throws when the file is gone. */
export async function readPicture({ path, mimeType }: ImageBlock): Promise<Picture> {
  const { mtimeMs, size } = await stat(path)
  const version = [path, mtimeMs, size].join()
  const known = smaller.get(version)
  if (known) return known
  const data = await readFile(path)
  const small = isTooLarge(data) && (await shrink(data).catch(() => undefined))
  if (!small) return { data, mediaType: mimeType }
  const picture = { data: small, mediaType: "image/jpeg" }
  smaller.set(version, picture)
  if (smaller.size > mostKept) smaller.delete(smaller.keys().next().value!)
  return picture
}

function isTooLarge(data: Uint8Array): boolean {
  if (data.length > mostBytes) return true
  try {
    const { width, height } = imageSize(data)
    return Math.max(width, height) > longestSide
  } catch {
    return false
  }
}

/** The decoder takes its time to load, and few pictures need it. */
async function shrink(data: Uint8Array): Promise<Uint8Array> {
  const { default: sharp } = await import("sharp")
  return await sharp(data)
    .autoOrient()
    .resize({ width: smallSide, height: smallSide, fit: "inside", withoutEnlargement: true })
    .flatten({ background: "white" })
    .jpeg({ quality: 85 })
    .toBuffer()
}
