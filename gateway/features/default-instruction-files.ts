import { existsSync, mkdirSync, readdirSync, realpathSync } from "node:fs"
import { join, sep } from "node:path"
import { onConfigChange } from "../config/config.ts"
import { messageOf } from "../core/error-message.ts"
import { requireResponsiveDrive } from "../core/files/network-drives.ts"
import { realTarget } from "../core/files/real-path.ts"
import { replaceFile } from "../core/files/replace-file.ts"
import { log } from "../core/log.ts"
import { gatewayDir } from "../core/paths.ts"
import { allWorkspaces } from "../sessions/workspaces.ts"
import { modeOf, replaceableText } from "../tools/text-file.ts"
import { textTarget } from "../tools/untrusted-text.ts"
import type { Feature } from "./feature.ts"

/** The first versions wrote "this folder", which is wrong for a chat that works in a project. */
const formerRule = "- Keep what you make in this folder, under names"
const rule = "- Keep what you make in the folder of the chat, under names"

/** Only a few lines each, since every request contains them. */
const files: Record<string, string> = {
  "AGENTS.md": `# AGENTS.md - How to work here

${rule} that tell what it is.
- Change or delete only what the task is about.
`,
  "SOUL.md": `# SOUL.md - How you come across

- Friendly, calm and to the point.
- Say openly what you do not know.
`,
  "TOOLS.md": `# TOOLS.md - The user's notes on this machine

- **Servers and devices:**
- **Folders:**
`,
  "USER.md": `# USER.md - The user

- **Name:**
- **How they like answers:**
`,
}

/**
 * Creates the missing instruction files (AGENTS.md and the like) in the agents' workspaces. The application adds its
 * own lines as soon as the files exist: see `main/features/agents/workspace-files/`.
 */
export const defaultInstructionFiles: Feature = {
  name: "workspace files",
  async start() {
    onConfigChange(() => {
      fillWorkspaces().catch(error => log.error(`The files of the workspaces: ${messageOf(error)}`))
    })
    await fillWorkspaces()
  },
}

async function fillWorkspaces() {
  for (const folder of await allWorkspaces()) {
    try {
      for (const name of Object.keys(files)) await requireResponsiveDrive(join(folder, name))
      mkdirSync(folder, { recursive: true })
      if (isAgentsOwn(folder)) writeMissingFiles(folder)
      correctRule(join(folder, "AGENTS.md"))
    } catch (error) {
      log.error(`The files of the workspace ${folder} were not written: ${messageOf(error)}`)
    }
  }
}

/**
 * Whether a workspace is in the gateway's own folder (`~/.brantlix`), or has no files of the user yet: a user's project
 * gets no files that nobody asked for. IDENTITY.md doesn't count: the application writes it when it creates an agent.
 */
function isAgentsOwn(folder: string) {
  const isInGatewayDir = realpathSync(folder).startsWith(realTarget(gatewayDir()) + sep)
  return isInGatewayDir || readdirSync(folder).every(name => name === "IDENTITY.md")
}

function writeMissingFiles(folder: string) {
  for (const [name, text] of Object.entries(files)) {
    const path = join(folder, name)
    // In somebody else's workspace, it can be a link to a missing `~/.bash_profile`, which would replace `~/.profile`.
    if (!existsSync(path) && textTarget(path)) replaceFile(path, text)
  }
}

/** Corrects one rule, and nothing else: the rest of the file belongs to the user and the application. */
function correctRule(path: string) {
  const text = replaceableText(path)
  if (!text?.includes(formerRule)) return
  const mayReplace = (target: string) => replaceableText(target) === text
  replaceFile(path, text.replace(formerRule, rule), { mode: modeOf(path), mayReplace, isShared: true })
}
