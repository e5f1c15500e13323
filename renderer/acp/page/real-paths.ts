import { hostApi } from "../../core/host/host-api.ts"

/**
 * Caches the real path of each folder by the path that was looked up: with a tilde or links, one folder has several.
 */
const realPaths = new Map<string, string>()

export const realPath = (path: string) => realPaths.get(path) ?? path

export const isSameFolder = (one: string | null, other: string | null) =>
  one === other || (one !== null && other !== null && realPath(one) === realPath(other))

/** Returns the folder's real path, or undefined if it can't be used. */
export async function findFolder(
  workspaceRoot: string,
  executionCwd = workspaceRoot,
): Promise<string | undefined> {
  try {
    const response = await hostApi.files.resolveWorkspaceContext({ workspaceRoot, executionCwd })
    if (!response.ok || !response.workspaceRoot || !response.executionCwd) return undefined
    realPaths.set(workspaceRoot, response.workspaceRoot)
    realPaths.set(executionCwd, response.executionCwd)
    return response.workspaceRoot
  } catch {
    return undefined
  }
}
