import type { FilesActions } from "../../../common/host/files.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { realDirectory } from "./real-directory.ts"
import { WorkspaceError, workspaceFailure } from "./workspace-failure.ts"

/** Returns the real paths of a chat's folders, or an error if one no longer exists. */
export async function resolveWorkspaceContext(
  payload: unknown,
): Promise<ReturnType<FilesActions["resolveWorkspaceContext"]>> {
  try {
    const folders = isPlainObject(payload) ? payload : {}
    const [workspaceRoot, executionCwd] = await Promise.all([
      folderOf(folders.workspaceRoot),
      folderOf(folders.executionCwd),
    ])
    if (!isPathInside(executionCwd, workspaceRoot)) throw new WorkspaceError("outsideSandbox")
    return { ok: true, workspaceRoot, executionCwd }
  } catch (error) {
    return workspaceFailure(error)
  }
}

async function folderOf(path: unknown): Promise<string> {
  if (typeof path !== "string" || !path.trim()) throw new WorkspaceError("outsideSandbox")
  return realDirectory(path, "The folder")
}
