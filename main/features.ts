import { chat } from "./chat/index.ts"
import { core } from "./core/host/index.ts"
import type { Feature } from "./core/startup/parts.ts"
import { agents } from "./features/agents/index.ts"
import { commandLine } from "./features/command-line/index.ts"
import { cron } from "./features/cron/index.ts"
import { knowledge } from "./features/knowledge/index.ts"
import { media } from "./features/media/index.ts"
import { skills } from "./features/skills/index.ts"
import { webPreview } from "./features/web-preview/index.ts"
import { gateway } from "./gateway/index.ts"
import { providers } from "./providers/index.ts"

/** Everything that the main process can do, in the order in which it starts. */
export const features: readonly Feature[] = [
  core,
  gateway,
  providers,
  chat,
  agents,
  knowledge,
  cron,
  media,
  webPreview,
  skills,
  commandLine,
]
