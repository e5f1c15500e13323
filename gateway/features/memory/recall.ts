import { z } from "zod"
import { log } from "../../config/log.ts"
import { sessionsDir } from "../../sessions/index-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import { defineTool } from "../../tools/tool.ts"
import { findLines } from "./find-lines.ts"
import { readMemory } from "./lines.ts"
import { countRecalls } from "./signals.ts"

const longestLine = 1000

export const recall = defineTool({
  name: "recall",
  description:
    "Searches what you remember from earlier chats (MEMORY.md and all notes in memory/) for the lines that fit some " +
    "words best. Use it before you say that you don't know something about the user or their work. The notes are " +
    "found by their own words: try others, and the language in which they were written, when nothing fits.",
  input: z.object({ query: z.string().regex(/\S/, "is empty") }),
  kind: "search",
  title: ({ query }) => query,
  async run({ query }, { run }) {
    const { agentId } = parseSessionKey(run.sessionKey)
    const workspace = agentWorkspace(agentId)
    const found = await findLines(query, await readMemory(workspace))
    // An answer of last week is in no note, and the user has nothing else to find it with.
    const place = `in ${sessionsDir(agentId)}, where all chats lie word for word`
    const chats = `What no note tells: search ${place}. A message with "byGuest" is not the user's.`
    if (!found.length) return `No line has any of these words. ${chats}`
    try {
      countRecalls(workspace, found)
    } catch (error) {
      log.error(`What was recalled could not be counted: ${(error as Error).message}`)
    }
    const lines = found.map(({ path, number, text }) => `${path}:${number}: ${text.slice(0, longestLine)}`)
    return `${chats}\nIn ${workspace}:\n${lines.join("\n")}`
  },
})
