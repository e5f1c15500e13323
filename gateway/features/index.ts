import type { Feature } from "./feature.ts"

/** One file for each feature, beside this one. */
export const features: Feature[] = []
