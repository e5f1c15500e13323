import type { Feature } from "./feature.ts"

const known: Feature[] = []

/** Registers all features. To be called once, before the gateway starts. */
export const addFeatures = (features: readonly Feature[]) => void known.push(...features)

/**
 * Returns the registered features. For modules that the features import themselves, which can't import the list of
 * features (a circular import).
 */
export const knownFeatures = (): readonly Feature[] => known
