import { type ImageCandidate, imageMimeTypeFromPath, withoutRepeated } from "./candidates.ts"

const endings = "png|jpg|jpeg|gif|webp|bmp|avif|svg|ico|tif|tiff"
const noPath = "\\n\"'()[\\]<>`,"
const reference = new RegExp(
  `(?<![\\p{L}\\p{N}/\\\\])(?:MEDIA|media):((?:~?/|[A-Za-z]:\\\\)[^${noPath}]*?\\.(?:${endings}))(?=$|[\\s${noPath}，。；;.!?])`,
  "gu",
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
