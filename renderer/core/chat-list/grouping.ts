import { defaultWorkspacePath } from "../../../common/shared-settings.ts"
import type { ChatSessionSummary } from "../../chat-state/types.ts"
import { isDefaultWorkspace, normalizeWorkspacePath, sessionWorkspacePath } from "../workspace.ts"
import { workspaceLabel } from "../workspace-label.ts"

/** Epoch milliseconds, by session key. */
export type ActivityTimes = Record<string, number>

export interface WorkspaceGroup {
  workspacePath: string
  label: string
  sessions: { session: ChatSessionSummary; activityMs: number }[]
}

/** Returns the time at which a chat was started, from a key such as "agent:main:session-1700000000000". */
export function sessionStartFromKey(key: string): number | undefined {
  return timeOf(Number(key.match(/(?:^|:)session-(\d{11,})(?=$|:)/)?.[1])) || undefined
}

/** Returns 0 for a value that isn't a time. */
const timeOf = (value: number | undefined) =>
  value !== undefined && value > 0 && value < Infinity ? value : 0

/**
 * Returns the first of these times that is known: of the user's last activity in the session, of any activity, of its
 * last update, and in its key. Returns 0 if there is none.
 */
export function sessionActivityTime(
  { key, updatedAt }: ChatSessionSummary,
  lastActivity: ActivityTimes,
  userActivity: ActivityTimes = {},
): number {
  return (
    timeOf(userActivity[key]) ||
    timeOf(lastActivity[key]) ||
    timeOf(updatedAt) ||
    (sessionStartFromKey(key) ?? 0)
  )
}

function workspaceOf(session: ChatSessionSummary, chatWorkspacePath: string): string {
  const path = sessionWorkspacePath(session, chatWorkspacePath)
  return isDefaultWorkspace(path) ? defaultWorkspacePath : path
}

/** The default workspace comes first, the others follow by name. */
export function groupSessionsByWorkspace(
  sessions: readonly ChatSessionSummary[],
  lastActivity: ActivityTimes,
  defaultLabel: string,
  chatWorkspacePath: string,
): WorkspaceGroup[] {
  const groups = new Map<string, WorkspaceGroup>()
  for (const session of sessions) {
    const workspacePath = workspaceOf(session, chatWorkspacePath)
    let group = groups.get(workspacePath)
    if (!group) {
      group = { workspacePath, label: workspaceLabel(workspacePath, defaultLabel), sessions: [] }
      groups.set(workspacePath, group)
    }
    group.sessions.push({ session, activityMs: sessionActivityTime(session, lastActivity) })
  }
  for (const group of groups.values()) group.sessions.sort((a, b) => b.activityMs - a.activityMs)
  return [...groups.values()].sort(compareWorkspaceGroups)
}

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" })

export function compareWorkspaceGroups(a: WorkspaceGroup, b: WorkspaceGroup): number {
  return (
    Number(isDefaultWorkspace(b.workspacePath)) - Number(isDefaultWorkspace(a.workspacePath)) ||
    collator.compare(a.label, b.label) ||
    collator.compare(a.workspacePath, b.workspacePath)
  )
}

export function sessionKeysInWorkspace(
  sessions: readonly ChatSessionSummary[],
  path: string,
  chatWorkspacePath: string,
): string[] {
  const normal = normalizeWorkspacePath(path)
  const wanted = isDefaultWorkspace(normal) ? defaultWorkspacePath : normal
  return sessions
    .filter(session => workspaceOf(session, chatWorkspacePath) === wanted)
    .map(session => session.key)
}
