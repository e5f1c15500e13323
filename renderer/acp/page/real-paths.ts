import { hostApi } from "../../core/host/host-api.ts"

/** One folder has several spellings: with a tilde, through a link. What the main process says they lead to. */
const realPaths = new Map<string, string>()

export const realPath = (path: string) => realPaths.get(path) ?? path

export const isSameFolder = (one: string | null, other: string | null) =>
  one === other || (one !== null && other !== null && realPath(one) === realPath(other))

/** The real path of a folder that can be worked in, else nothing. */
export async function findFolder(
  workspaceRoot: string,
  executionCwd = workspaceRoot,
): Promise<string | undefined> {
  try {
    const answer = await hostApi.files.resolveWorkspaceContext({ workspaceRoot, executionCwd })
    if (!answer.ok || !answer.workspaceRoot || !answer.executionCwd) return undefined
    realPaths.set(workspaceRoot, answer.workspaceRoot)
    realPaths.set(executionCwd, answer.executionCwd)
    return answer.workspaceRoot
  } catch {
    return undefined
  }
}
