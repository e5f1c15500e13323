import { defaultWorkspacePath } from "../../common/shared-settings.ts"

const maxRecentWorkspaces = 10

export interface WorkspaceSettings {
  chatWorkspacePath: string
  /** Most recent first. */
  recentWorkspacePaths: string[]
  /** The user's own names, by normalised path. */
  workspaceLabels: Record<string, string>
}

/** The fields of a chat session that determine its folder. */
export interface WorkspaceSession {
  workspacePath?: string | null
  createdLocally?: boolean
}

export function normalizeWorkspacePath(value: unknown): string | null {
  const path = typeof value === "string" ? value.trim() : ""
  if (!path) return null
  if (/^[\\/]+$/.test(path)) return "/"
  const driveRoot = path.match(/^([A-Za-z]:[\\/])[\\/]*$/)?.[1]
  return driveRoot ?? path.replace(/[\\/]+$/, "")
}

const defaultWorkspaceForms = [
  /^~\/\.brantlix\/workspace$/,
  /^\/(?:Users|home)\/[^/]+\/\.brantlix\/workspace$/i,
  /^[A-Za-z]:\/Users\/[^/]+\/\.brantlix\/workspace$/i,
]

export function isDefaultWorkspace(value: unknown): boolean {
  const path = normalizeWorkspacePath(value)?.replaceAll("\\", "/")
  return path !== undefined && defaultWorkspaceForms.some(form => form.test(path))
}

/** Returns the valid paths in normal form, without duplicates. */
function distinctPaths(values: readonly unknown[]): string[] {
  return [...new Set(values.map(normalizeWorkspacePath).filter(path => path !== null))]
}

function normalizeLabels(labels: unknown): Record<string, string> {
  if (typeof labels !== "object" || labels === null || Array.isArray(labels)) return {}
  const normal = new Map<string, string>()
  for (const [key, label] of Object.entries(labels)) {
    const path = normalizeWorkspacePath(key)
    if (path && typeof label === "string" && !normal.has(path)) normal.set(path, label)
  }
  return Object.fromEntries(normal)
}

export function normalizeWorkspaceSettings(
  chatWorkspacePath: unknown,
  recentWorkspacePaths: unknown,
  workspaceLabels: unknown,
): WorkspaceSettings {
  const current = normalizeWorkspacePath(chatWorkspacePath) ?? defaultWorkspacePath
  const recent = Array.isArray(recentWorkspacePaths) ? recentWorkspacePaths : []
  return {
    chatWorkspacePath: current,
    recentWorkspacePaths: distinctPaths([current, ...recent]).slice(0, maxRecentWorkspaces),
    workspaceLabels: normalizeLabels(workspaceLabels),
  }
}

/** Returns the settings without a workspace, or null if there is nothing to remove: the default one stays. */
export function withoutWorkspace(settings: WorkspaceSettings, path: string): WorkspaceSettings | null {
  const removed = normalizeWorkspacePath(path)
  if (!removed || isDefaultWorkspace(removed)) return null
  const stays = (other: string) => normalizeWorkspacePath(other) !== removed
  const recent = settings.recentWorkspacePaths.filter(stays)
  const wasCurrent = !stays(settings.chatWorkspacePath)
  return {
    chatWorkspacePath: wasCurrent ? defaultWorkspacePath : settings.chatWorkspacePath,
    recentWorkspacePaths:
      wasCurrent && !recent.some(isDefaultWorkspace) ? [defaultWorkspacePath, ...recent] : recent,
    workspaceLabels: Object.fromEntries(
      Object.entries(settings.workspaceLabels).filter(([key]) => stays(key)),
    ),
  }
}

/** Returns the folder to which a chat in the list belongs. */
export function sessionWorkspacePath(session: WorkspaceSession, globalWorkspace: unknown): string {
  const own = normalizeWorkspacePath(session.workspacePath)
  const local = session.createdLocally ? normalizeWorkspacePath(globalWorkspace) : null
  return own ?? local ?? defaultWorkspacePath
}

export interface ChatCwd {
  cwd: string
  source: "session" | "global" | "default"
  /** Whether the chat has started in this folder, and stays there. */
  readOnly: boolean
}

/** Returns the folder in which a chat's agent works. */
export function resolveChatCwd({
  defaultWorkspace,
  session,
  globalWorkspace,
}: {
  defaultWorkspace?: string | null
  session?: WorkspaceSession | null
  globalWorkspace?: string | null
}): ChatCwd {
  const fallback = normalizeWorkspacePath(defaultWorkspace) ?? defaultWorkspacePath
  const own = normalizeWorkspacePath(session?.workspacePath)
  if (own) return { cwd: own, source: "session", readOnly: true }
  if (session && !session.createdLocally) return { cwd: fallback, source: "default", readOnly: true }
  const chosen = normalizeWorkspacePath(globalWorkspace)
  return { cwd: chosen ?? fallback, source: chosen ? "global" : "default", readOnly: false }
}
