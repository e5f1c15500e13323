import type { ImageGenerationModel } from "../../../../common/host/media.ts"
import { parseModelRef } from "../../../../common/model-refs.ts"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"

/**
 * Reads the image model from the configuration, where it is "provider/model", or an object that can also have fallbacks
 * and a timeout.
 */
export function readModelChoice(choice: unknown): ImageGenerationModel {
  if (!isPlainObject(choice)) return { primary: trimmedOrNull(choice), fallbacks: [], timeoutMs: null }
  const fallbacks = Array.isArray(choice.fallbacks)
    ? choice.fallbacks.flatMap(ref => trimmedOrNull(ref) ?? [])
    : []
  return {
    primary: trimmedOrNull(choice.primary),
    fallbacks: [...new Set(fallbacks)],
    timeoutMs: readTimeout(choice.timeoutMs),
  }
}

/** Returns whole milliseconds, or null if the value is no valid time. */
export function readTimeout(value: unknown): number | null {
  const whole = typeof value === "number" ? Math.floor(value) : 0
  return Number.isFinite(whole) && whole > 0 ? whole : null
}

/** Returns the provider of "provider/model", in lower case. */
export const providerOf = (modelRef: string | null): string | null =>
  parseModelRef(modelRef)?.providerKey.trim().toLowerCase() ?? null

/** Returns the trimmed text, or null if nothing is left. */
export const trimmedOrNull = (value: unknown) => trimmedText(value) ?? null
