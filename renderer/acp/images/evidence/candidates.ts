import { fileExtensionOf, mimeTypeOfExtension } from "../../../files/file-types.ts"
import { asList, asRecord } from "../../timeline/typed-fields.ts"
import { trimmedText, trimmedTexts } from "./gateway-fields.ts"

/** An image that the host has yet to find: a file, or something that the gateway has sent. */
export interface ImageCandidate {
  /** The path or URL as it was reported. */
  key: string
  gatewayUrl?: string
  filePath?: string
  mimeType?: string
}

/** Also knows types that the page itself can't draw, such as TIFF. */
export function imageMimeTypeFromPath(path: string): string | undefined {
  const extension = fileExtensionOf(path.replace(/[?#].*$/s, ""))
  if (/^\.tiff?$/i.test(extension)) return "image/tiff"
  const mimeType = mimeTypeOfExtension(extension)
  return mimeType.startsWith("image/") ? mimeType : undefined
}

const sentByGateway = /\/api\/chat\/media\/outgoing\//i

function candidateOf(value: unknown, type?: unknown, isGatewayUrl = false): ImageCandidate | [] {
  const key = trimmedText(value)
  const given = trimmedText(type)
  if (!key || (given && !/^image\//i.test(given))) return []
  const mimeType = given ?? imageMimeTypeFromPath(key)
  const isSent = sentByGateway.test(key)
  if (!mimeType && !isSent) return []
  if (isGatewayUrl || isSent) return { key, gatewayUrl: key, ...(mimeType && { mimeType }) }
  return { key, filePath: key, mimeType }
}

export const withoutRepeated = (candidates: readonly ImageCandidate[]): ImageCandidate[] =>
  candidates.filter(({ key }, index) => candidates.findIndex(other => other.key === key) === index)

/** Collects the images that a record of the gateway names, in any of its formats. */
export function collectImageCandidates(value: unknown): ImageCandidate[] {
  const record = asRecord(value)
  if (!record) return []
  const reply = asRecord(record.sourceReply)
  return withoutRepeated([
    ...mediaOf(record, record.mimeType),
    ...(reply ? mediaOf(reply, trimmedText(reply.mimeType) ?? record.mimeType) : []),
    ...attachedFiles(record),
  ])
}

const mediaOf = ({ mediaUrl, mediaUrls }: Record<string, unknown>, mimeType: unknown) =>
  [mediaUrl, ...trimmedTexts(mediaUrls)].flatMap(url => candidateOf(url, mimeType))

export const attachedFiles = ({ _attachedFiles }: Record<string, unknown>): ImageCandidate[] =>
  withoutRepeated(
    asList(_attachedFiles).flatMap(value => {
      const { gatewayUrl, filePath, path, url, mimeType } = asRecord(value) ?? {}
      const file = trimmedText(filePath) ?? trimmedText(path) ?? url
      return [candidateOf(gatewayUrl, mimeType, true), candidateOf(file, mimeType)].flat()
    }),
  )
