import { mimeTypeOfExtension } from "../../files/file-types.ts"

/**
 * The extensions of files that are searched for in texts. HTML files are separate, since not every search includes
 * them.
 */
export const fileExtensions: readonly string[] = (
  "png jpg jpeg gif webp bmp avif svg pdf doc docx xls xlsx ppt pptx odt ods odp txt csv md rtf epub " +
  "zip tar gz rar 7z mp3 wav ogg aac flac m4a mp4 mov avi mkv webm m4v"
).split(" ")
export const htmlExtensions = ["html", "htm"]

const unknownType = "application/octet-stream"

const typesOf = (extensions: readonly string[]) => (path: string) => {
  const extension = path.slice(path.lastIndexOf(".") + 1).toLowerCase()
  return extensions.includes(extension) ? mimeTypeOfExtension(`.${extension}`) : unknownType
}

/**
 * `mimeTypeFromPath` knows HTML files. `mimeTypeForPath` and `mimeTypeForUrl` don't: a web page gets the type of an
 * unknown file, "application/octet-stream", although `extractFileUrls` finds its URL.
 */
export const mimeTypeFromPath = typesOf([...fileExtensions, ...htmlExtensions])
export const mimeTypeForPath = typesOf(fileExtensions)
export const mimeTypeForUrl = (url: string): string => mimeTypeForPath(url.replace(/[?#].*$/s, ""))

const written = [...fileExtensions, ...htmlExtensions, "markdown", "json", "xml", "yaml", "yml"]
const writtenType = typesOf(written.filter(extension => !["avif", "rtf", "epub", "m4v"].includes(extension)))

/**
 * Returns the type of a file that a tool has written. Also knows formats of text that only tools write, such as JSON,
 * but no program code, and not all of `fileExtensions`.
 */
export function mimeTypeFromFileName(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1)
  return name.includes(".") ? writtenType(name) : unknownType
}

/** Returns undefined unless the file is a document that can be opened from a message's text. */
export function messageFileMimeType(name: string): string | undefined {
  const extension = /\.(?:md|markdown|html?|pdf|xlsx?)$/i.exec(name)?.[0]
  return extension && mimeTypeOfExtension(extension)
}
