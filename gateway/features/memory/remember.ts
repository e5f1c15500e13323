import { join } from "node:path"
import { z } from "zod"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import { defineTool } from "../../tools/tool.ts"
import { appendLines } from "./append-lines.ts"
import { noteOf, today } from "./places.ts"

export const remember = defineTool({
  name: "remember",
  description:
    "Keeps one fact for all later chats, as a line of today's notes. Use it when the user asks you to remember " +
    "something, and for what they tell you about themselves, their work and their wishes that will matter again. " +
    "Write a whole sentence that can be understood alone, in the user's language.",
  input: z.object({ text: z.string().regex(/\S/, "is empty") }),
  kind: "other",
  title: ({ text }) => text,
  async run({ text }, { run }) {
    const path = noteOf(today())
    const workspace = agentWorkspace(parseSessionKey(run.sessionKey).agentId)
    appendLines(join(workspace, path), [text.trim().replace(/\s+/g, " ")])
    return `Noted in ${join(workspace, path)}`
  },
})
