import { z } from "zod"
import { log } from "../../core/log.ts"
import { sessionsDir } from "../../sessions/index-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import { defineTool } from "../../tools/tool.ts"
import { findLines } from "./find-lines.ts"
import { readMemory } from "./read-notes.ts"
import { countRecalls } from "./signals.ts"

const maxLineLength = 1000

export const recall = defineTool({
  name: "recall",
  description:
    "Searches your notes from earlier chats for some words, and tells where those chats stand word for word. Use it " +
    "before you say that you don't know something about the user or their work. When nothing fits, try other words, " +
    "and the language in which the notes were written.",
  input: z.object({ query: z.string().regex(/\S/, "is empty") }),
  kind: "search",
  title: ({ query }) => query,
  async run({ query }, { run }) {
    const { agentId } = parseSessionKey(run.sessionKey)
    const workspace = agentWorkspace(agentId)
    const found = await findLines(query, await readMemory(workspace))
    // Earlier replies are in no note, and the user has no other way to find them.
    const chats =
      `What no note tells can stand in a chat. All of them lie word for word in ${sessionsDir(agentId)}: search there, ` +
      `and read the line that fits (with its number as offset, and limit 1). It tells when this was said and by whom: ` +
      `"byGuest" means that it was not the user.`
    if (!found.length) return `No line has any of these words. ${chats}`
    try {
      countRecalls(workspace, found)
    } catch (error) {
      log.error(`The recalled notes could not be counted: ${(error as Error).message}`)
    }
    const lines = found.map(({ path, number, text }) => `${path}:${number}: ${text.slice(0, maxLineLength)}`)
    return `${chats}\nIn ${workspace}:\n${lines.join("\n")}`
  },
})
