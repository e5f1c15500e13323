import { join } from "node:path"
import { workspaceSkills } from "../../features/skills/places.ts"
import { allWorkspaces } from "../../sessions/workspaces.ts"
import { workspaceFiles } from "../instructions.ts"
import { isAt } from "./is-at.ts"

/** Whether an agent is told the file in all its chats, also where nobody is asked what it may do. */
export const shapesAgent = (file: string): boolean =>
  allWorkspaces().some(folder =>
    [...workspaceFiles, ...Object.values(workspaceSkills)].some(name => isAt(join(folder, name), file)),
  )
