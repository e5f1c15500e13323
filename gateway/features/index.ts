import { channels } from "./channels/feature.ts"
import { cron } from "./cron/feature.ts"
import type { Feature } from "./feature.ts"
import { plugins } from "./plugins/feature.ts"
import { skills } from "./skills/feature.ts"

/** One file for each feature, beside this one. */
export const features: Feature[] = [plugins, channels, cron, skills]
