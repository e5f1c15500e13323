import type { Feature } from "./feature.ts"

const known: Feature[] = []

/** Called once, before the gateway starts. */
export const addFeatures = (features: readonly Feature[]) => void known.push(...features)

/** For what the features themselves use: it can't import their list. */
export const knownFeatures = (): readonly Feature[] => known
