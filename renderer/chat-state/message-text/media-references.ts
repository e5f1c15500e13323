import { tidyLines } from "./tidy-lines.ts"

/** An agent names the files that it made in its text. They are shown as cards, so the text drops them. */

const extensions =
  "png|jpe?g|gif|webp|bmp|avif|svg|pdf|docx?|xlsx?|pptx?|txt|csv|md|rtf|epub|zip|tar|gz|rar|7z|mp3|wav|ogg|aac|flac|m4a|mp4|mov|avi|mkv|webm|m4v"
const before = "(^|[\\s([{>])"
const root = "(?:~?/|[A-Za-z]:\\\\)"
// A path may hold blanks, but where another path begins it has ended.
const inPath = `(?:(?!\\s${root})[^\\n"'()[\\],<>])*?`
// "archive.tar.gz" doesn't end at ".tar".
const end = `\\.(?:${extensions})(?=$|[\\s"'()[\\],<>，。；;!?]|\\.(?!\\w))`

const mediaToken = new RegExp(`${before}(?:MEDIA|media):${root}${inPath}${end}`, "g")
const mediaFolderPath = new RegExp(
  `${before}${root}${inPath}\\.brantlix[/\\\\]media[/\\\\]${inPath}${end}`,
  "g",
)
const markdownImage = /!\[[^\]]*\]\((?:<([^>\n]*)>|([^\s)]*))(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

export const stripMediaReferences = (text: string): string =>
  text &&
  tidyLines(
    text
      .replace(mediaToken, "$1")
      .replace(mediaFolderPath, "$1")
      .replace(markdownImage, (image, bracketed?: string, plain?: string) =>
        isLocalMediaUrl(bracketed ?? plain ?? "") ? "" : image,
      ),
  )

/** An address that only this machine or its gateway can open. */
export function isLocalMediaUrl(value: string): boolean {
  const url = value.trim()
  if (!url) return true
  if (/^(?:data:|https?:\/\/)/i.test(url)) return false
  if (/^(?:[a-z]:[/\\]|file:\/\/|~?\/)/i.test(url) || url.includes(".brantlix/media/")) return true
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(url)
  return !hasScheme && /\.(?:png|jpe?g|gif|webp|bmp|avif|svg)(?:[?#].*)?$/i.test(url)
}
