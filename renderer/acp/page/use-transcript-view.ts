import { createLazyHook } from "../../files/lazy-load.tsx"

/** Loads the transcript view on demand: it is most of the page's code, and an empty chat doesn't need it. */
export const useTranscriptView = createLazyHook(
  async () => (await import("./acp-chat-transcript.tsx")).AcpChatTranscript,
)
