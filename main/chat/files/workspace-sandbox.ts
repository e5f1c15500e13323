import { open, realpath, stat } from "node:fs/promises"
import { dirname, resolve } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { isAbsoluteAnyPlatform } from "../../gateway/config/paths.ts"
import { openRealPath } from "./open-for-reading.ts"
import { realDirectory } from "./real-directory.ts"
import { WorkspaceError } from "./workspace-failure.ts"

/** The file system functions that the sandbox uses. A test replaces them to swap a file between two checks. */
type WorkspaceFs = Pick<typeof import("node:fs/promises"), "open" | "realpath" | "stat">

const realFs: WorkspaceFs = { open, realpath, stat }

/**
 * Returns the real paths of a workspace and of a file in it. Symbolic links are followed, but not out of the workspace.
 */
async function resolveWorkspacePath(ref: unknown, fs = realFs): Promise<{ root: string; target: string }> {
  const { workspaceRoot, relativePath } = isPlainObject(ref) ? ref : {}
  if (!isNonBlankText(workspaceRoot) || !isNonBlankText(relativePath))
    throw new WorkspaceError("outsideSandbox")
  if (isAbsoluteAnyPlatform(relativePath) || relativePath.split(/[\\/]+/).includes("..")) {
    throw new WorkspaceError("outsideSandbox")
  }
  const root = await realDirectory(workspaceRoot, "The workspace").catch(cause => {
    throw new WorkspaceError("outsideSandbox", { cause })
  })
  const lexicalTarget = resolve(root, expandTildePath(relativePath))
  const target = await realTarget(lexicalTarget, root, fs)
  return { root, target }
}

export async function resolveWorkspaceFile(ref: unknown): Promise<string> {
  const { target } = await resolveWorkspacePath(ref)
  if (!(await stat(target)).isFile()) throw new WorkspaceError("notFile")
  return target
}

/**
 * Opens a file and checks what was opened, so that nothing else can take its place (a race). The caller closes the
 * handle.
 */
export async function openWorkspaceFile(ref: unknown, fs = realFs) {
  const { root, target } = await resolveWorkspacePath(ref, fs)
  const handle = await openRealPath(target, fs.open)
  try {
    const opened = await handle.stat({ bigint: true })
    const [rootNow, targetNow] = await Promise.all([fs.realpath(root), fs.realpath(target)])
    const { dev, ino } = await fs.stat(targetNow, { bigint: true })
    if (rootNow !== root || targetNow !== target || dev !== opened.dev || ino !== opened.ino) {
      throw new WorkspaceError("outsideSandbox")
    }
    return { root, target, handle, stat: await handle.stat() }
  } catch (error) {
    await handle.close()
    throw error
  }
}

async function realTarget(path: string, root: string, fs: WorkspaceFs): Promise<string> {
  if (!isPathInside(path, root)) throw new WorkspaceError("outsideSandbox")
  const real = await realPathIfAny(path, fs)
  if (real !== undefined) {
    if (isPathInside(real, root)) return real
    throw new WorkspaceError("outsideSandbox")
  }
  // Outside the workspace, the page must not even learn that something is missing.
  for (let parent = dirname(path); parent !== dirname(parent); parent = dirname(parent)) {
    const realParent = await realPathIfAny(parent, fs)
    if (realParent !== undefined) {
      throw new WorkspaceError(isPathInside(realParent, root) ? "notFound" : "outsideSandbox")
    }
  }
  throw new WorkspaceError("outsideSandbox")
}

async function realPathIfAny(path: string, fs: WorkspaceFs): Promise<string | undefined> {
  try {
    return await fs.realpath(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}

const isNonBlankText = (value: unknown): value is string => typeof value === "string" && value.trim() !== ""
