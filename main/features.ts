import { chat } from "./chat/index.ts"
import type { Feature } from "./feature.ts"
import { account } from "./features/account/index.ts"
import { agents } from "./features/agents/index.ts"
import { channels } from "./features/channels/index.ts"
import { commandLine } from "./features/command-line/index.ts"
import { cron } from "./features/cron/index.ts"
import { desktop } from "./features/desktop/index.ts"
import { extensions } from "./features/extensions/index.ts"
import { knowledge } from "./features/knowledge/index.ts"
import { media } from "./features/media/index.ts"
import { python } from "./features/python/index.ts"
import { skills } from "./features/skills/index.ts"
import { telemetry } from "./features/telemetry/index.ts"
import { updates } from "./features/updates/index.ts"
import { usage } from "./features/usage/index.ts"
import { webPreview } from "./features/web-preview/index.ts"
import { gateway } from "./gateway/index.ts"
import { network } from "./network/index.ts"
import { providers } from "./providers/index.ts"

/** All features of the main process, in the order in which they start. */
export const features: readonly Feature[] = [
  // First: it looks for package mirrors in the background, which the gateway's start needs.
  network,
  desktop,
  gateway,
  // Before the providers, whose start needs the account's key.
  account,
  providers,
  chat,
  agents,
  channels,
  knowledge,
  cron,
  media,
  webPreview,
  skills,
  usage,
  updates,
  commandLine,
  python,
  telemetry,
  // Last, so that no extension can take the place of an action above.
  extensions,
]
