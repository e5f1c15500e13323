import type { ImageGenerationModel } from "../../../../common/host/media.ts"
import { parseModelRef } from "../../../../common/model-refs.ts"
import { isPlainObject } from "../../../core/plain-object.ts"

/** The model for pictures as the configuration holds it: "provider/model", or an object with more about it. */
export function readModelChoice(choice: unknown): ImageGenerationModel {
  if (!isPlainObject(choice)) return { primary: trimmed(choice), fallbacks: [], timeoutMs: null }
  const fallbacks = Array.isArray(choice.fallbacks) ? choice.fallbacks.flatMap(ref => trimmed(ref) ?? []) : []
  return {
    primary: trimmed(choice.primary),
    fallbacks: [...new Set(fallbacks)],
    timeoutMs: readTimeout(choice.timeoutMs),
  }
}

/** Whole milliseconds; null for what is no time. */
export function readTimeout(value: unknown): number | null {
  const whole = typeof value === "number" ? Math.floor(value) : 0
  return Number.isFinite(whole) && whole > 0 ? whole : null
}

/** The provider of "provider/model". */
export const providerOf = (modelRef: string | null): string | null =>
  parseModelRef(modelRef)?.providerKey.trim().toLowerCase() ?? null

/** The text without the blanks around it; null when nothing is left. */
export const trimmed = (value: unknown) => (typeof value === "string" && value.trim()) || null
