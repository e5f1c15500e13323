import { type ImageCandidate, imageMimeTypeFromPath, withoutRepeated } from "./candidates.ts"

const imageExtensions = "png|jpg|jpeg|gif|webp|bmp|avif|svg|ico|tif|tiff"
const noPath = "\\n\"'()[\\]<>`,"
const root = "(?:~?/|[A-Za-z]:\\\\)"
const name = `[^${noPath}]*?\\.(?:${imageExtensions})(?=$|[\\s${noPath}，。；;.!?])`
/** Finds a path on a line of its own. It can contain brackets and quotes, as in `MEDIA:/home/Ann's (old)/a.png`. */
const restOfLine = `(?<=^(?:MEDIA|media):${root}).*\\.(?:${imageExtensions})(?=\\s*$)`
/** Finds `MEDIA:/a b.png` even in mid-sentence, but no relative path such as `MEDIA:a.png`. */
const reference = new RegExp(
  `(?<![\\p{L}\\p{N}/\\\\])(?:MEDIA|media):(${root}(?:${name}|${restOfLine}))`,
  "gmu",
)

/** Returns the images that a reply delivers. */
export const referencedImages = (reply: string): ImageCandidate[] =>
  withoutRepeated(
    [...reply.matchAll(reference)].map(([, path = ""]) => ({
      key: path,
      filePath: path,
      mimeType: imageMimeTypeFromPath(path),
    })),
  )

/** Returns the reply's text without the paths of images. */
export function replyCaption(reply: string): string | undefined {
  const text = reply
    .replace(reference, "")
    .replace(/^(?:[ \t]*\r?\n)+/, "")
    .replace(/(?:\r?\n[ \t]*)+$/, "")
  return text.trim() ? text : undefined
}
