import { loadedOnDemand } from "../../files/lazy-load.tsx"

/** Loads the transcript view on demand: it is most of the page's code, and an empty chat doesn't need it. */
export const useTranscriptView = loadedOnDemand(
  async () => (await import("./chat-transcript.tsx")).ChatTranscript,
)
