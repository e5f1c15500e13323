import { channels } from "./channels/feature.ts"
import { configMethods } from "./config-methods.ts"
import { cron } from "./cron/feature.ts"
import { defaultInstructionFiles } from "./default-instruction-files.ts"
import type { Feature } from "./feature.ts"
import { images } from "./images/feature.ts"
import { memory } from "./memory/feature.ts"
import { plugins } from "./plugins/feature.ts"
import { skills } from "./skills/feature.ts"

/** All features, in the order in which they start: the others use what the plug-ins bring. */
export const features: Feature[] = [
  plugins,
  channels,
  cron,
  skills,
  memory,
  images,
  configMethods,
  defaultInstructionFiles,
]
