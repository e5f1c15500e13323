import { signInPage } from "../account/sign-in/index.ts"
import { usagePage } from "../account/usage/index.ts"
import { chatPage } from "../chat-view/index.ts"
import { agentsPage } from "./agents/index.ts"
import { channelsPage } from "./channels/index.ts"
import { cronPage } from "./cron/index.ts"
import { dreamsPage } from "./dreams/index.ts"
import { imageGenerationPage } from "./image-generation/index.ts"
import { knowledgePage } from "./knowledge/index.ts"
import type { PageDefinition } from "./page-definition.ts"
import { settingsPage } from "./settings/index.ts"
import { setupPage } from "./setup/index.ts"
import { skillsPage } from "./skills/index.ts"

/** All built-in pages, in the order of the sidebar. */
export const pages: readonly PageDefinition[] = [
  chatPage,
  agentsPage,
  channelsPage,
  skillsPage,
  knowledgePage,
  cronPage,
  usagePage,
  settingsPage,
  imageGenerationPage,
  dreamsPage,
  signInPage,
  setupPage,
]
