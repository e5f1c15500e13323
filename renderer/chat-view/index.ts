import type { Page } from "../pages/page.ts"

export const chatPage: Page = {
  path: "/",
  load: async () => (await import("./chat-page-switch.tsx")).ChatPageSwitch,
  on: {
    "gateway:chat-message": async event => (await import("../acp/images/index.ts")).takeChatMessage(event),
    "chat:runtime-event": async event => (await import("../acp/images/index.ts")).takeRuntimeEvent(event),
  },
}
