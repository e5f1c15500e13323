import { chatReceivers } from "../chat-state/chat-receivers.ts"
import { receivers } from "../core/gateway-events/receivers.ts"
import { loadOnce } from "../core/load-once.ts"
import type { PageDefinition } from "../pages/page-definition.ts"

// Registered on import, since the gateway's first events may come before the first render.
Object.assign(receivers, chatReceivers)

const images = loadOnce(() => import("../acp/images/index.ts"))

export const chatPage: PageDefinition = {
  path: "/",
  load: async () => (await import("./chat-page-switch.tsx")).ChatPageSwitch,
  on: {
    "gateway:chat-message": async event => (await images()).addImageOfChatEvent(event),
    "chat:runtime-event": async event => (await images()).addImageOfRuntimeEvent(event),
  },
}
