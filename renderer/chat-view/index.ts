import type { Page } from "../pages/page.ts"

export const chatPage: Page = {
  path: "/",
  load: async () => (await import("./chat-page-switch.tsx")).ChatPageSwitch,
  on: {
    "chat:runtime-event": async event =>
      (await import("../core/stores/skill-workshop.ts")).trackSkillWorkshopApply(event),
  },
}
