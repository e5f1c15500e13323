import type { PreviewFile } from "./preview-file.ts"

export const folderMimeType = "application/x-directory"

/**
 * The kinds of files by their content. A "snapshot" is an image. All texts except Markdown and HTML count as "code".
 */
export type ContentKind = "snapshot" | "video" | "audio" | "document" | "code" | "other"

const types: Record<ContentKind, Record<string, string>> = {
  snapshot: {
    png: "image/png",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    gif: "image/gif",
    webp: "image/webp",
    bmp: "image/bmp",
    avif: "image/avif",
    svg: "image/svg+xml",
    ico: "image/x-icon",
  },
  video: {
    mp4: "video/mp4",
    m4v: "video/mp4",
    mov: "video/quicktime",
    avi: "video/x-msvideo",
    mkv: "video/x-matroska",
    webm: "video/webm",
    "3gp": "video/3gpp",
    flv: "video/x-flv",
    mpeg: "video/mpeg",
    mpg: "video/mpeg",
    ogv: "video/ogg",
    wmv: "video/x-ms-wmv",
  },
  audio: {
    mp3: "audio/mpeg",
    wav: "audio/wav",
    ogg: "audio/ogg",
    aac: "audio/aac",
    flac: "audio/flac",
    m4a: "audio/mp4",
    aiff: "audio/aiff",
    opus: "audio/opus",
    wma: "audio/x-ms-wma",
  },
  document: {
    md: "text/markdown",
    markdown: "text/markdown",
    mdx: "text/markdown",
    html: "text/html",
    htm: "text/html",
    pdf: "application/pdf",
    xls: "application/vnd.ms-excel",
    xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
    xlsm: "application/vnd.ms-excel.sheet.macroenabled.12",
    xlsb: "application/vnd.ms-excel.sheet.binary.macroenabled.12",
    ods: "application/vnd.oasis.opendocument.spreadsheet",
    doc: "application/msword",
    docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
    ppt: "application/vnd.ms-powerpoint",
    pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
    odt: "application/vnd.oasis.opendocument.text",
    odp: "application/vnd.oasis.opendocument.presentation",
    rtf: "application/rtf",
    epub: "application/epub+zip",
  },
  code: {
    txt: "text/plain",
    log: "text/plain",
    desktop: "text/plain",
    csv: "text/csv",
    tsv: "text/tab-separated-values",
    json: "application/json",
    xml: "application/xml",
    yaml: "application/yaml",
    yml: "application/yaml",
    toml: "application/toml",
    js: "application/javascript",
    mjs: "application/javascript",
    cjs: "application/javascript",
    css: "text/css",
  },
  other: {
    zip: "application/zip",
    tar: "application/x-tar",
    gz: "application/gzip",
    tgz: "application/gzip",
    bz2: "application/x-bzip2",
    xz: "application/x-xz",
    rar: "application/vnd.rar",
    "7z": "application/x-7z-compressed",
  },
}

const sources =
  "adoc asm astro bash bat c cc cfg clj cljs cmake cmd conf cpp cs cts cxx dart diff el elm env erl ex exs fish fs " +
  "go gql gradle graphql groovy h hpp hs hta ini ipynb java jl json5 jsonc jsonl jsx kt kts less lisp lua m mk ml mts " +
  "nix patch php pl pm properties proto ps1 py pyi r rb reg rs rst sass scala scm scss sh sol sql srt svelte swift tex " +
  "tf ts tsx vb vbs vim vtt vue wsf zig zsh"
for (const ext of sources.split(" ")) types.code[ext] = "text/plain"

const typesByExtension = new Map(
  Object.entries(types).flatMap(([kind, mimeTypes]) =>
    Object.entries(mimeTypes).map(([ext, mimeType]) => [ext, { kind: kind as ContentKind, mimeType }]),
  ),
)

/** Extensions are passed with their leading dot, in upper or lower case. */
const typeOf = (ext: string) => typesByExtension.get(ext.slice(1).toLowerCase())

const isOneOf = (extensions: readonly string[]) => (ext: string) => extensions.includes(ext.toLowerCase())

export const fileBaseName = (path: string): string => path.split(/[\\/]/).at(-1)!

/** Returns the extension as it is written, with its leading dot. Returns "" if there is none, as in ".gitignore". */
export const fileExtensionOf = (path: string): string => /.(\.[^.]+)$/.exec(fileBaseName(path))?.[1] ?? ""

export const mimeTypeOfExtension = (ext: string): string =>
  typeOf(ext)?.mimeType ?? "application/octet-stream"

export const contentKindOfExtension = (ext: string): ContentKind => typeOf(ext)?.kind ?? "other"

/** Whether the window can show an image. It can't show HEIC, the format of many phones. */
export const isDrawable = (mimeType: string) => /^image\/(?!hei[cf])/i.test(mimeType)

export const isMarkdownExtension = isOneOf([".md", ".markdown", ".mdx"])
export const isHtmlExtension = isOneOf([".html", ".htm"])
export const isPdfExtension = isOneOf([".pdf"])
export const isSpreadsheetExtension = isOneOf([".xlsx", ".xls", ".xlsm", ".xlsb", ".ods"])
export const isWordExtension = isOneOf([".docx", ".doc"])
export const isPowerPointExtension = isOneOf([".pptx", ".ppt"])

/** Whether a file is a PDF or a spreadsheet. Word and PowerPoint documents don't count. */
export const isBinaryDocumentExtension = (ext: string) => isPdfExtension(ext) || isSpreadsheetExtension(ext)

/** Whether a document can be shown in the window. */
export const isInlineDocumentExtension = (ext: string) =>
  isMarkdownExtension(ext) || isHtmlExtension(ext) || isBinaryDocumentExtension(ext)

/** Whether a file is text. Unknown types count as text. */
export function isTextDiffable({ ext }: Pick<PreviewFile, "ext">): boolean {
  const kind = typeOf(ext)?.kind
  return !kind || kind === "code" || isMarkdownExtension(ext) || isHtmlExtension(ext)
}

/** Returns the fields of a `PreviewFile` that follow from its name. */
export function fileTypeFields(path: string): Pick<PreviewFile, "ext" | "mimeType" | "contentType"> {
  const ext = fileExtensionOf(path)
  return { ext, mimeType: mimeTypeOfExtension(ext), contentType: contentKindOfExtension(ext) }
}
