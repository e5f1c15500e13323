import { join } from "node:path"
import { z } from "zod"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import { defineTool } from "../../tools/tool.ts"
import { notesTarget } from "../../tools/untrusted-text.ts"
import { appendListItems } from "./append-list-items.ts"
import { memoryFile, notesFileOf, today } from "./memory-paths.ts"

export const remember = defineTool({
  name: "remember",
  description:
    "Keeps one fact for all later chats. Use it when the user asks you to remember something, and for what they tell " +
    "you about themselves, their work and their wishes that will matter again. Write a whole sentence that can be " +
    "understood alone, in their language. `always` is for what no chat may miss, such as an allergy or the language " +
    "of your answers, and for what corrects a line of MEMORY.md.",
  input: z.object({ text: z.string().regex(/\S/, "is empty"), always: z.boolean().optional() }),
  kind: "other",
  title: ({ text }) => text,
  async run({ text, always }, { run }) {
    const workspace = agentWorkspace(parseSessionKey(run.sessionKey).agentId)
    // Also added to the notes: they follow MEMORY.md in the system prompt, where the later line counts, so an older
    // note that contradicts this one would win.
    const paths = [join(workspace, notesFileOf(today())), ...(always ? [memoryFile(workspace)] : [])]
    // Nothing is noted twice if the second file is refused, and the agent retries.
    paths.forEach(notesTarget)
    for (const path of paths) appendListItems(path, [text.trim().replace(/\s+/g, " ")])
    return `Noted in ${paths.join(" and ")}`
  },
})
