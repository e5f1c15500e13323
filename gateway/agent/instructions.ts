import { readFileSync } from "node:fs"
import { join } from "node:path"
import { parseSessionKey } from "../sessions/session-key.ts"
import { agentWorkspace } from "../sessions/workspaces.ts"
import { cutMiddle } from "../tools/cut-middle.ts"
import type { ActiveRun } from "./active-run.ts"

const workspaceFiles = ["AGENTS.md", "SOUL.md", "IDENTITY.md", "USER.md", "TOOLS.md"]
const longestFile = 32 * 1024

/** What the model is told before the conversation: where it is, its rules, and the user's own files. */
export function instructionsFor({ sessionKey, cwd, origin }: ActiveRun): string {
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  const files = workspaceFiles.map(name => join(workspace, name))
  if (cwd !== workspace) files.push(join(cwd, "AGENTS.md"))
  return [introduction(cwd, origin === "acp"), ...files.map(quote)].filter(Boolean).join("\n\n")
}

const introduction = (
  cwd: string,
  canAsk: boolean,
) => `You are an agent that works for one person on their own computer. You answer in a chat window that shows Markdown.

Date: ${new Date().toDateString()}
System: ${process.platform} ${process.arch}
Folder of this chat: ${cwd}

Rules for the tools:
- Relative paths begin in the folder of this chat. Look at a file before you change it.
- Use edit or apply_patch for changes and write for new files, not exec.
- ${
  canAsk
    ? "The user is asked before a command runs and before a file outside the folder is changed. When they reject a call, say so and do not try it in another way."
    : "Nobody can be asked here: files outside the folder cannot be changed, and commands run only if the settings allow it."
}
- Say what you did in a few words; the user sees the calls themselves.`

function quote(path: string): string {
  try {
    const text = readFileSync(path, "utf8").trim()
    return text && `<file path="${path}">\n${cutMiddle(text, longestFile)}\n</file>`
  } catch {
    return ""
  }
}
