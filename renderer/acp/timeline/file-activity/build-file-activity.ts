import { type AcpAssistantTurn, groupTimelineTurns } from "../group-turns.ts"
import { asRecord } from "../typed-fields.ts"
import type { AcpTimeline, AcpToolCallItem } from "../types.ts"
import { canChangeFiles, changesOfTool, type FileChange, toolNameOf } from "./tool-changes.ts"
import { summarizeTurns } from "./turn-summaries.ts"
import type { AcpFileActivity, FileActivityGroup, FileChangeActivity } from "./types.ts"
import { resolveWorkspacePathContext, type WorkspacePathContext } from "./workspace-paths.ts"

export const noFileActivity: AcpFileActivity = {
  activities: [],
  turnSummariesByTurnId: new Map(),
  fileGroups: [],
  uniqueFileCount: 0,
}

interface Sources {
  timeline: AcpTimeline
  workspaceRoot: string
  workspaceRootAlias?: string | null
  executionCwd: string
}

type PlacedChange = FileChange & Pick<FileChangeActivity, "turnId" | "toolCallId" | "toolName">

/** Caches the latest result: each word of a reply makes a new timeline, but mostly the changed files stay the same. */
let last: { timeline?: AcpTimeline; place: string; changes: PlacedChange[]; activity: AcpFileActivity } = {
  place: "",
  changes: [],
  activity: noFileActivity,
}

/**
 * Returns the files that the agent changed. Whatever is unchanged since the last call is the same object, so that its
 * views don't re-render.
 */
export function buildAcpFileActivity({ timeline, ...workspace }: Sources): AcpFileActivity {
  const { workspaceRoot, executionCwd, workspaceRootAlias } = workspace
  const context = resolveWorkspacePathContext(workspaceRoot, executionCwd, workspaceRootAlias)
  if (!context) return noFileActivity
  const place = JSON.stringify([timeline.sessionId, context])
  if (timeline === last.timeline && place === last.place) return last.activity
  const changes = changesIn(timeline, context, place)
  const before = place === last.place ? last : { changes: [], activity: noFileActivity }
  const firstNew = changes.findIndex((change, index) => change !== before.changes[index])
  if (before === last && firstNew < 0 && changes.length === last.changes.length) {
    last.timeline = timeline
    return last.activity
  }

  const activity = activityOf(changes, firstNew < 0 ? changes.length : firstNew, before.activity)
  last = { timeline, place, changes, activity }
  return activity
}

function changesIn(timeline: AcpTimeline, context: WorkspacePathContext, place: string): PlacedChange[] {
  return groupTimelineTurns(timeline).flatMap(turn =>
    turn.kind === "assistant-turn" ? changesOfTurn(turn, context, place) : [],
  )
}

/**
 * Caches changes by turn and by tool input. Finished turns stay the same objects, and so do most inputs in a running
 * one.
 */
const known = new WeakMap<object, { key: string; changes: PlacedChange[] }>()

function cached(source: object, key: string, find: () => PlacedChange[]): PlacedChange[] {
  const before = known.get(source)
  if (before?.key === key) return before.changes
  const changes = find()
  known.set(source, { key, changes })
  return changes
}

const changesOfTurn = (turn: AcpAssistantTurn, context: WorkspacePathContext, place: string) =>
  cached(turn, place, () =>
    turn.items.flatMap(item =>
      item.kind === "tool-call" && item.status === "completed" && canChangeFiles(item)
        ? changesOfItem(item, turn.id, context, place)
        : [],
    ),
  )

function changesOfItem(
  item: AcpToolCallItem,
  turnId: string,
  context: WorkspacePathContext,
  place: string,
): PlacedChange[] {
  const input = asRecord(item.input)
  if (!input) return []
  const { toolCallId, title } = item
  return cached(input, JSON.stringify([toolCallId, title, turnId, place]), () => {
    const toolName = toolNameOf(item)
    return changesOfTool(item, context).map(change => ({ ...change, turnId, toolCallId, toolName }))
  })
}

/** Reuses the first `keptCount` activities of the previous result. */
function activityOf(
  changes: readonly PlacedChange[],
  keptCount: number,
  before: AcpFileActivity,
): AcpFileActivity {
  const activities = before.activities.slice(0, keptCount)
  let fragmentCount = activities.reduce((count, { fragments }) => count + fragments.length, 0)
  for (const change of changes.slice(keptCount)) {
    const fragments = change.fragments.map(fragment => ({ ...fragment, sequence: fragmentCount++ }))
    activities.push({ ...change, fragments, sequence: activities.length })
  }
  const fileGroups = groupByFile(activities, before.fileGroups)
  return {
    activities,
    turnSummariesByTurnId: summarizeTurns(activities, before.turnSummariesByTurnId),
    fileGroups,
    uniqueFileCount: fileGroups.length,
  }
}

function groupByFile(
  activities: readonly FileChangeActivity[],
  before: readonly FileActivityGroup[],
): FileActivityGroup[] {
  const groups = [...Map.groupBy(activities, activity => activity.relativePath)]
  return groups.map(([relativePath, changes], index) => {
    const group = before[index]
    const isSame = group?.relativePath === relativePath && isSameList(group.activities, changes)
    return isSame ? group : { relativePath, activities: changes }
  })
}

const isSameList = <T>(one: readonly T[], other: readonly T[]) =>
  one.length === other.length && one.every((value, index) => value === other[index])
