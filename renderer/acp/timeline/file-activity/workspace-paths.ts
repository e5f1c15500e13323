import {
  detectPathFamily,
  formatPath,
  isSameName,
  type PathFamily,
  parseAbsolute,
  resolvePath,
  segmentsBelow,
} from "./absolute-path.ts"

export interface WorkspacePathContext {
  family: PathFamily
  workspaceRoot: string
  /** The workspace's path as the user wrote it, which can begin with "~/". */
  workspaceRootAlias: string | null
  /** The folder in which the agent runs. Its relative paths start there. */
  executionCwd: string
}

export function resolveWorkspacePathContext(
  workspaceRoot: string,
  executionCwd: string,
  workspaceRootAlias?: string | null,
): WorkspacePathContext | undefined {
  const family = detectPathFamily(workspaceRoot)
  if (!family || detectPathFamily(executionCwd) !== family) return undefined
  const root = parseAbsolute(family, workspaceRoot)
  const cwd = parseAbsolute(family, executionCwd)
  if (!root || !cwd || !segmentsBelow(family, root, cwd)) return undefined
  return {
    family,
    workspaceRoot: formatPath(family, root),
    workspaceRootAlias: workspaceRootAlias?.trim().replaceAll("\\", "/").replace(/\/+$/, "") || null,
    executionCwd: formatPath(family, cwd),
  }
}

/** Returns an agent's path relative to the workspace's root, with slashes, or undefined if it leads outside. */
export function toWorkspaceRelativePath(given: string, context: WorkspacePathContext): string | undefined {
  const { family } = context
  const path = given.trim()
  if (!path) return undefined
  const root = parseAbsolute(family, context.workspaceRoot)!
  const isHomePath = /^~[\\/]/.test(path)
  const fromRoot = isHomePath ? belowAlias(path.replaceAll("\\", "/"), context) : undefined
  if (isHomePath ? fromRoot === undefined : isForeign(family, path)) return undefined

  const base = isHomePath ? root : parseAbsolute(family, context.executionCwd)!
  const rest = fromRoot ?? path
  const target = resolvePath(family, base, family === "posix" ? rest.replaceAll("\\", "/") : rest)
  return segmentsBelow(family, root, target)?.join("/") || undefined
}

function belowAlias(path: string, { family, workspaceRootAlias: alias }: WorkspacePathContext) {
  if (!alias?.startsWith("~/") || !isSameName(family, path.slice(0, alias.length), alias)) return undefined
  const rest = path.slice(alias.length)
  return rest === "" || rest.startsWith("/") ? rest.replace(/^\/+/, "") : undefined
}

/**
 * Whether a path is meant for the other operating system, or relative to a drive's current folder (`C:notes.md`), which
 * is unknown.
 */
function isForeign(family: PathFamily, path: string): boolean {
  const hasDrive = /^[a-z]:/i.test(path)
  if (family === "posix") return hasDrive || detectPathFamily(path) === "windows"
  return /^\/(?!\/)/.test(path) || (hasDrive && !parseAbsolute(family, path))
}
