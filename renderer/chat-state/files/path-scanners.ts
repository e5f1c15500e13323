import { folderMimeType } from "../../files/file-types.ts"
import {
  fileExtensions,
  messageFileMimeType,
  mimeTypeForPath,
  mimeTypeForUrl,
  mimeTypeFromPath,
  webPages,
} from "./mime-types.ts"

/**
 * Finds the files that a text names. All scanners read one grammar: where a path may begin, which characters end it,
 * and the ending that makes it a file. They differ in the endings that they know and in where blanks may stand.
 */

export interface MediaRef {
  filePath: string
  mimeType: string
  /** As the user knows it, where the path has another one. */
  fileName?: string
}

const readable = ["html", "htm", "md", "markdown", "pdf", "xls", "xlsx"]

/** Long ones first: a "docx" is no "doc". */
const oneOf = (extensions: readonly string[]) =>
  `\\.(?:${extensions.toSorted((one, other) => other.length - one.length).join("|")})`

const brackets = "\"'()[\\],<>"
const stops = `${brackets}\``
// No path is longer, and without a limit an endless word would be read from each of its slashes.
const inWord = `[^\\s${stops}]{0,1000}?`
/** After a path that is named whole: "archive.tar.gz" doesn't end at ".tar". */
const endBefore = (characters: string) => `(?=$|[\\s${characters}，。；;!?]|\\.(?!\\w))`
const end = endBefore(stops)

const root = "(?:~?/|[A-Za-z]:\\\\)"
// A path may hold blanks, but where another path begins it has ended.
const withBlanks = (characters: string) => `(?:(?!\\s${root})[^\\n${characters}])*?`

const before = "(^|[\\s([{>])"
/** In quotes where it holds blanks, as the gateway asks of its agents. */
const announcedPath = (inside: string, ending: string, end = "") =>
  `${before}(?:MEDIA|media):(["']?)(${root}${inside}${ending})${end}\\2`

const notWithin = "(?<![\\w./:])"
const skillsFolder = "[\\\\/]\\.brantlix[\\\\/]skills[\\\\/]"
const inSkills = `${notWithin}(?:~|(?:/|[a-z]:\\\\)${inWord})${skillsFolder}`
const skillFolder = new RegExp(`${inSkills}[^\\s${stops}\\\\/，。；;!?]+${end}`, "gi")

export const trimTrailingPunctuation = (text: string): string => text.replace(/[，。；;,.!?]+$/, "")

interface Scanner {
  /** "MEDIA:" and a path, with which an agent announces a file. */
  announced: RegExp
  paths: readonly RegExp[]
  typeOf: (path: string) => string
}

/** Each file once, in the order in which the patterns find them. */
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
  announced: new RegExp(announcedPath(withBlanks(stops), oneOf(extensions), end), "g"),
  paths: [`${notWithin}~?/`, "(?<!\\w)[a-z]:\\\\"].map(
    start => new RegExp(`${start}${inWord}${oneOf(extensions)}`, "gi"),
  ),
  typeOf,
})
const inReplies = replyScanner([...fileExtensions, ...webPages], mimeTypeFromPath)
const withoutWebPages = replyScanner(fileExtensions, mimeTypeForPath)

const readableInAnyCase = oneOf([...readable, ...readable.map(extension => extension.toUpperCase())])
const inMessages: Scanner = {
  announced: new RegExp(announcedPath(inWord, readableInAnyCase), "g"),
  paths: [
    new RegExp(`${notWithin}~?/${inWord}${readableInAnyCase}`, "g"),
    new RegExp(`${notWithin}[a-z]:[\\\\/][^\\n${stops}]*?${oneOf(readable)}${end}`, "gi"),
    new RegExp(`${inSkills}${inWord}\\.md${end}`, "gi"),
  ],
  typeOf: path => messageFileMimeType(path) ?? "",
}

/** What a reply names, the folders of skills included. */
export const extractMediaRefs = (text: string): MediaRef[] => scan(text, inReplies)

/** The same without web pages. */
export const extractLocalFileRefs = (text: string): MediaRef[] => scan(text, withoutWebPages)

/** The documents that a card under the text opens. */
export const findMessageFileReferences = (text: string): MediaRef[] => scan(text, inMessages)

const webAddress = new RegExp(
  `https?://${inWord}${oneOf([...fileExtensions, ...webPages])}(?:\\?[^\\s${stops}]*)?${end}`,
  "gi",
)

/** The web addresses of files. */
export const extractFileUrls = (text: string): { externalUrl: string; mimeType: string }[] =>
  [...new Set(Array.from(text.matchAll(webAddress), ([match]) => trimTrailingPunctuation(match)))].map(
    externalUrl => ({ externalUrl, mimeType: mimeTypeForUrl(externalUrl) }),
  )

const announcedFiles = new RegExp(
  announcedPath(withBlanks(brackets), oneOf(fileExtensions), endBefore(brackets)),
  "g",
)
const inMediaFolder = new RegExp(
  `${before}${root}${withBlanks(brackets)}\\.brantlix[/\\\\]media[/\\\\]${withBlanks(brackets)}` +
    `${oneOf(fileExtensions)}${endBefore(brackets)}`,
  "g",
)

export const announcedPaths = (text: string): string[] =>
  Array.from(text.matchAll(announcedFiles), ([, , , path]) => path!)

/** The text without the files that it announces: cards show them. */
export const withoutAnnouncedFiles = (text: string): string =>
  text.replace(announcedFiles, "$1").replace(inMediaFolder, "$1")
