import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { parseModelRef } from "../../../common/model-refs.ts"
import { describableMediaTypes } from "../media-items.ts"

/** The provider of the platform's own models. */
const platformProvider = "custom-lumarixa"

const isVisionCapableModel = (modelId: string) =>
  modelId === "doubao_seed_1.8" || /^doubao-seed-2-[01]/.test(modelId)

/** Whether the model can take in the media only as words. */
export function needsVisionFallback(modelRef: string | undefined, media: readonly ChatMediaItem[]): boolean {
  const ref = modelRef?.trim()
  if (!ref || !media.some(({ mimeType }) => describableMediaTypes.has(mimeType))) return false
  const model = parseModelRef(ref)
  if (!model) return ref.startsWith("deepseek-")
  return model.providerKey === platformProvider && !isVisionCapableModel(model.modelId)
}
