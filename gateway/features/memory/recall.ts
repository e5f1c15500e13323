import { z } from "zod"
import { log } from "../../config/log.ts"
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
    const workspace = agentWorkspace(parseSessionKey(run.sessionKey).agentId)
    const found = await findLines(query, await readMemory(workspace))
    if (!found.length) return "No line has any of these words"
    try {
      countRecalls(workspace, found)
    } catch (error) {
      log.error(`What was recalled could not be counted: ${(error as Error).message}`)
    }
    const lines = found.map(({ path, number, text }) => `${path}:${number}: ${text.slice(0, longestLine)}`)
    return `In ${workspace}:\n${lines.join("\n")}`
  },
})
