import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { parseModelRef } from "../../../common/model-refs.ts"
import { hasVisionSupport, platformProviderKey } from "../../../common/platform-account.ts"
import { describableMediaTypes } from "../media-items.ts"

/** Whether the model needs a description of the media in words. */
export function needsVisionFallback(modelRef: string | undefined, media: readonly ChatMediaItem[]): boolean {
  const ref = modelRef?.trim()
  if (!ref || !media.some(({ mimeType }) => describableMediaTypes.has(mimeType))) return false
  const model = parseModelRef(ref)
  if (!model) return ref.startsWith("deepseek-")
  return model.providerKey === platformProviderKey && !hasVisionSupport(model.modelId)
}
