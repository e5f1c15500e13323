import { type ImageCandidate, imageMimeTypeFromPath, withoutRepeated } from "./candidates.ts"

const endings = "png|jpg|jpeg|gif|webp|bmp|avif|svg|ico|tif|tiff"
const noPath = "\\n\"'()[\\]<>`,"
const root = "(?:~?/|[A-Za-z]:\\\\)"
const name = `[^${noPath}]*?\\.(?:${endings})(?=$|[\\s${noPath}，。；;.!?])`
/** Folders can be called "Ann's (old)". In a line of its own the path is whole all the same. */
const restOfLine = `(?<=^(?:MEDIA|media):${root}).*\\.(?:${endings})(?=\\s*$)`
const reference = new RegExp(
  `(?<![\\p{L}\\p{N}/\\\\])(?:MEDIA|media):(${root}(?:${name}|${restOfLine}))`,
  "gmu",
)

/** The pictures that a reply hands over as "MEDIA:/some/picture.png", also in mid-sentence. */
export const referencedPictures = (reply: string): ImageCandidate[] =>
  withoutRepeated(
    [...reply.matchAll(reference)].map(([, path = ""]) => ({
      key: path,
      filePath: path,
      mimeType: imageMimeTypeFromPath(path),
    })),
  )

/** What the reply says beside them. */
export function replyCaption(reply: string): string | undefined {
  const text = reply
    .replace(reference, "")
    .replace(/^(?:[ \t]*\r?\n)+/, "")
    .replace(/(?:\r?\n[ \t]*)+$/, "")
  return text.trim() ? text : undefined
}
