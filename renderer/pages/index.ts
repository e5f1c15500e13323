import { chatPage } from "../chat-view/index.ts"
import { settingsPage } from "../core/settings/index.ts"
import { imageGenerationPage } from "./image-generation/index.ts"
import type { Page } from "./page.ts"

/** Every page that there is. The sidebar shows them in this order. */
export const pages: readonly Page[] = [chatPage, settingsPage, imageGenerationPage]
