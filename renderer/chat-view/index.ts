import type { Page } from "../pages/page.ts"

export const chatPage: Page = {
  path: "/",
  load: async () => (await import("./chat-page-switch.tsx")).ChatPageSwitch,
  on: {
    "gateway:chat-message": async event => (await import("../acp/images/index.ts")).takeChatMessage(event),
    "chat:runtime-event": async event => {
      const { trackSkillWorkshopApply } = await import("../core/stores/skill-workshop.ts")
      trackSkillWorkshopApply(event)
      const { takeRuntimeEvent } = await import("../acp/images/index.ts")
      takeRuntimeEvent(event)
    },
  },
}
