import { parseJson } from "../message-text/parse-json.ts"
import { extractMarkdownImageUrls } from "./markdown-images.ts"
import { mimeTypeForUrl } from "./mime-types.ts"
import { extractFileUrls, trimTrailingPunctuation } from "./path-scanners.ts"

interface FileUrl {
  externalUrl: string
  mimeType: string
}

/** Returns the URLs of all files and images on the web that a text contains. */
export const extractMediaUrls = (text: string): Set<string> =>
  new Set([...extractFileUrls(text).map(({ externalUrl }) => externalUrl), ...extractMarkdownImageUrls(text)])

const kinds = ["", "output", "media", "video", "audio"]
const urlFields = kinds.flatMap(kind => (kind ? [`${kind}Url`, `${kind}_url`] : ["url"]))
const urlListFields = [
  "urls",
  "outputUrls",
  "output_urls",
  "mediaUrls",
  "media_urls",
  "imageUrls",
  "image_urls",
  "videoUrls",
  "video_urls",
  "audioUrls",
  "audio_urls",
  "ossUrlList",
  "oss_url_list",
]

/** Returns the URLs in a tool's result, even if the result is a text with JSON. */
export function extractStructuredUrls(value: unknown): FileUrl[] {
  const found = new Map<string, FileUrl>()
  const add = (url: unknown, type?: unknown) => {
    const externalUrl = typeof url === "string" ? trimTrailingPunctuation(url.trim()) : ""
    if (!/^https?:\/\//i.test(externalUrl) || found.has(externalUrl)) return
    const given = typeof type === "string" ? type.trim() : ""
    found.set(externalUrl, { externalUrl, mimeType: given || mimeTypeForUrl(externalUrl) })
  }
  const visit = (one: unknown): void => {
    if (typeof one === "string") {
      for (const { externalUrl, mimeType } of extractFileUrls(one)) add(externalUrl, mimeType)
    } else if (Array.isArray(one)) {
      one.forEach(visit)
    } else if (isObject(one)) {
      const url = urlFields.map(name => one[name]).find(isGiven)
      add(url, one.mimeType ?? one.mime_type)
      for (const name of urlListFields) visit(one[name])
    }
  }
  visit(value)
  for (const text of textsWithin(value)) visit(parsed(text))
  return [...found.values()]
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null
const isGiven = (value: unknown) => value !== undefined && value !== null

function textsWithin(value: unknown): string[] {
  if (typeof value === "string") return [value]
  return isObject(value) ? Object.values(value).flatMap(textsWithin) : []
}

const parsed = (text: string): unknown => (/^\s*[{[]/.test(text) ? parseJson(text) : undefined)
