import { join } from "node:path"
import { quoteFile } from "../../agent/quote-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import type { RunScene } from "../feature.ts"
import { memoryFile, noteOf, today, yesterday } from "./places.ts"

/** What the agent knows from other chats without looking for it. */
export function tellMemory({ sessionKey }: RunScene): string {
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  const notes = [yesterday(), today()].map(day => join(workspace, noteOf(day)))
  const files = [memoryFile(workspace), ...notes].map(file => quoteFile(file)).filter(Boolean)
  return files.length ? `What you remember from earlier chats:\n${files.join("\n\n")}` : ""
}
