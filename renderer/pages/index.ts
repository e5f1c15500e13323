import { chatPage } from "../chat-view/index.ts"
import { settingsPage } from "../core/settings/index.ts"
import { agentsPage } from "./agents/index.ts"
import { cronPage } from "./cron/index.ts"
import { dreamsPage } from "./dreams/index.ts"
import { imageGenerationPage } from "./image-generation/index.ts"
import { knowledgePage } from "./knowledge/index.ts"
import type { Page } from "./page.ts"
import { skillsPage } from "./skills/index.ts"

/** Every page that there is. The sidebar shows them in this order. */
export const pages: readonly Page[] = [
  chatPage,
  agentsPage,
  skillsPage,
  knowledgePage,
  cronPage,
  settingsPage,
  imageGenerationPage,
  dreamsPage,
]
