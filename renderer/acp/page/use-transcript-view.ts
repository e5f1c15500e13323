import { loadedOnDemand } from "../../files/lazy-load.tsx"

/** Most of the page's code, and an empty chat needs none of it. */
export const useTranscriptView = loadedOnDemand(
  async () => (await import("./chat-transcript.tsx")).ChatTranscript,
)
