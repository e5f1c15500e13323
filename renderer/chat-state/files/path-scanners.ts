/**
 * Scanners that find the files named in a text. All use the same grammar: where a path may start, which characters end
 * it, and the extension that makes it a file. They differ in the extensions that they find, and in where a path may
 * contain spaces.
 */

import { folderMimeType } from "../../files/file-types.ts"
import {
  fileExtensions,
  htmlExtensions,
  messageFileMimeType,
  mimeTypeForPath,
  mimeTypeForUrl,
  mimeTypeFromPath,
} from "./mime-types.ts"

export interface MediaRef {
  filePath: string
  mimeType: string
  /** The file's original name, if its path has another one. */
  fileName?: string
}

const documentExtensions = ["html", "htm", "md", "markdown", "pdf", "xls", "xlsx"]

/** Returns a pattern for any of the extensions. Longer ones come first, or "a.docx" would be found as "a.doc". */
const oneOf = (extensions: readonly string[]) =>
  `\\.(?:${extensions.toSorted((one, other) => other.length - one.length).join("|")})`

const brackets = "\"'()[\\],<>"
const stops = `${brackets}\``
// No path is longer than this limit. Without one, an endless word would be searched to its end from each of its
// slashes.
const inWord = `[^\\s${stops}]{0,1000}?`
/** Returns a pattern for the end of a path, so that "archive.tar.gz" doesn't end at ".tar". */
const endBefore = (characters: string) => `(?=$|[\\s${characters}，。；;!?]|\\.(?!\\w))`
const end = endBefore(stops)

const root = "(?:~?/|[A-Za-z]:\\\\)"
// A path may contain spaces, but it ends where another path starts.
const withSpaces = (characters: string) => `(?:(?!\\s${root})[^\\n${characters}])*?`

const before = "(^|[\\s([{>])"
/**
 * Returns a pattern for `MEDIA:/a/b.pdf` and `MEDIA:"/a/my file (2).pdf"`: the gateway tells its agents to quote paths
 * with spaces. Between quotes, a path may contain any other character. Without them, `\2` is empty, and only `inside`
 * fits.
 */
const announcedPath = (inside: string, ending: string, end = "") =>
  `${before}(?:MEDIA|media):(["']?)(${root}(?:(?:(?!\\2)[^\\n])*?|${inside})${ending})${end}\\2`

const notWithin = "(?<![\\w./:])"
const skillsFolder = "[\\\\/]\\.brantlix[\\\\/]skills[\\\\/]"
const inSkills = `${notWithin}(?:~|(?:/|[a-z]:\\\\)${inWord})${skillsFolder}`
// Finds the folder of a skill, such as `~/.brantlix/skills/cats`, but no path within it.
const skillFolder = new RegExp(`${inSkills}[^\\s${stops}\\\\/，。；;!?]+${end}`, "gi")

export const trimTrailingPunctuation = (text: string): string => text.replace(/[，。；;,.!?]+$/, "")

interface Scanner {
  /** Matches "MEDIA:" and a path, by which an agent hands over a file. */
  announced: RegExp
  paths: readonly RegExp[]
  typeOf: (path: string) => string
}

/** Returns each file once, in the order in which the patterns find them. */
function scan(text: string, { announced, paths, typeOf }: Scanner): MediaRef[] {
  const found = new Map<string, string>()
  const add = (path: string, mimeType: string) => path && !found.has(path) && found.set(path, mimeType)
  const rest = text.replace(announced, (match, _before: string, _quote: string, path: string) => {
    add(path, typeOf(path))
    return " ".repeat(match.length)
  })
  for (const pattern of [...paths, skillFolder]) {
    for (const [match] of rest.matchAll(pattern)) {
      const path = trimTrailingPunctuation(match)
      add(path, pattern === skillFolder ? folderMimeType : typeOf(path))
    }
  }
  return Array.from(found, ([filePath, mimeType]) => ({ filePath, mimeType }))
}

const replyScanner = (extensions: readonly string[], typeOf: (path: string) => string): Scanner => ({
  announced: new RegExp(announcedPath(withSpaces(stops), oneOf(extensions), end), "g"),
  paths: [`${notWithin}~?/`, "(?<!\\w)[a-z]:\\\\"].map(
    start => new RegExp(`${start}${inWord}${oneOf(extensions)}`, "gi"),
  ),
  typeOf,
})
const inReplies = replyScanner([...fileExtensions, ...htmlExtensions], mimeTypeFromPath)
const withoutHtmlFiles = replyScanner(fileExtensions, mimeTypeForPath)

const documentExtension = oneOf([
  ...documentExtensions,
  ...documentExtensions.map(extension => extension.toUpperCase()),
])
const inMessages: Scanner = {
  announced: new RegExp(announcedPath(inWord, documentExtension), "g"),
  paths: [
    new RegExp(`${notWithin}~?/${inWord}${documentExtension}`, "g"),
    new RegExp(`${notWithin}[a-z]:[\\\\/][^\\n${stops}]*?${oneOf(documentExtensions)}${end}`, "gi"),
    new RegExp(`${inSkills}${inWord}\\.md${end}`, "gi"),
  ],
  typeOf: path => messageFileMimeType(path) ?? "",
}

/** Returns the files that a reply names, including HTML files and the folders of skills. */
export const extractMediaRefs = (text: string): MediaRef[] => scan(text, inReplies)

/** Returns the files that a text names, without HTML files. */
export const extractLocalFileRefs = (text: string): MediaRef[] => scan(text, withoutHtmlFiles)

/** Returns the documents that a card below the text opens. */
export const findMessageFileReferences = (text: string): MediaRef[] => scan(text, inMessages)

const fileUrl = new RegExp(
  `https?://${inWord}${oneOf([...fileExtensions, ...htmlExtensions])}(?:\\?[^\\s${stops}]*)?${end}`,
  "gi",
)

/** Returns the URLs that lead to a file, such as `https://x.org/a.pdf?v=2`. */
export const extractFileUrls = (text: string): { externalUrl: string; mimeType: string }[] =>
  [...new Set(Array.from(text.matchAll(fileUrl), ([match]) => trimTrailingPunctuation(match)))].map(
    externalUrl => ({ externalUrl, mimeType: mimeTypeForUrl(externalUrl) }),
  )

const announcedFiles = new RegExp(
  announcedPath(withSpaces(brackets), oneOf(fileExtensions), endBefore(brackets)),
  "g",
)
const inMediaFolder = new RegExp(
  `${before}${root}${withSpaces(brackets)}\\.brantlix[/\\\\]media[/\\\\]${withSpaces(brackets)}` +
    `${oneOf(fileExtensions)}${endBefore(brackets)}`,
  "g",
)

export const announcedPaths = (text: string): string[] =>
  Array.from(text.matchAll(announcedFiles), ([, , , path]) => path!)

/**
 * Removes the paths of the files that a text hands over, and those in the gateway's media folder, since cards show
 * them.
 */
export const withoutAnnouncedFiles = (text: string): string =>
  text.replace(announcedFiles, "$1").replace(inMediaFolder, "$1")
