import type { ComponentType } from "react"
import { AcpChatPage } from "../acp/page/acp-chat-page.tsx"
import { lazyComponent } from "../files/lazy-load.tsx"
import type { ChatRuntime } from "./chat-runtimes.ts"

/** The chat page of each runtime. */
export const chatPages: Record<string, ComponentType> = {
  acp: AcpChatPage,
  legacy: lazyComponent(async () => {
    const { LegacyChatPage } = await import("../legacy-chat/page/legacy-chat-page.tsx")
    return { default: LegacyChatPage }
  }),
} satisfies Record<ChatRuntime, ComponentType>
