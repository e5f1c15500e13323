import type { Feature } from "../features/feature.ts"
import { countParam, optionalText, textParam } from "../server/methods.ts"
import { readHistory } from "./history.ts"
import { changeEntry, ensureEntry, readEntry } from "./index-file.ts"
import { listSessions } from "./list-sessions.ts"
import { updateRenamedHome } from "./session-folders.ts"
import { withRecords } from "./transcript.ts"

export const sessions: Feature = {
  name: "sessions",
  methods: {
    "sessions.list": async () => ({ sessions: await listSessions() }),

    "sessions.patch": params => {
      const key = textParam(params, "key")
      const modelOverride = optionalText(params, "model")
      // A chat for which only a model was chosen doesn't appear in the list.
      if (!readEntry(key)) ensureEntry(key, { unlisted: true })
      changeEntry(key, { modelOverride })
    },

    "chat.history": async params => {
      const key = textParam(params, "sessionKey")
      const limit = countParam(params, "limit", 200)
      const maxChars = countParam(params, "maxChars", 500_000)
      const messages = await withRecords(key, () => readHistory(key, limit, maxChars))
      return { messages, thinkingLevel: readEntry(key)?.thinkingLevel }
    },
  },
  start: updateRenamedHome,
}
