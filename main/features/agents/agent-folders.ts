import { join } from "node:path"
import { getBrantlixHome, getBrantlixStateDir } from "../../gateway/config/paths.ts"

/** The gateway keeps an agent's chats and keys here, in small letters however the id is written. */
export const runtimeDirOf = (agentId: string) => join(getBrantlixStateDir(), "agents", agentId.toLowerCase())

/** Where an agent works that was made here. */
export const managedWorkspaceOf = (agentId: string) => join(getBrantlixHome(), `workspace-${agentId}`)
