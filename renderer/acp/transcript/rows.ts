import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RunRecord } from "../../chat-state/types.ts"
import { isPassingAdmission } from "../../chat-view/admission-text.ts"
import type { PromptDelivery, TurnTiming } from "../session/types.ts"
import type { TurnFileSummary } from "../timeline/file-activity/types.ts"
import type { AcpAssistantTurn, AcpTurnGroup, AcpUserGroup } from "../timeline/group-turns.ts"
import {
  groupConsecutiveToolCalls,
  shouldCollapseToolGroup,
  type ToolCallGroup,
} from "../timeline/tool-groups.ts"
import type {
  AcpAttachmentPart,
  AcpMessagePart,
  AcpMessageSegment,
  AcpNoteItem,
  AcpPermissionItem,
  AcpPlanItem,
  AcpThoughtItem,
  AcpToolCallItem,
} from "../timeline/types.ts"
import { imagesByCall } from "./late-images.ts"
import { type PartPiece, partPieces } from "./part-pieces.ts"
import type { RecoveryText } from "./recovery-text.ts"
import { visiblePart } from "./visible-part.ts"

/**
 * A row of the transcript, which is a virtual list: a turn can have thousands of rows, and only those near the view are
 * rendered.
 *
 * The list stores the heights of rows by their position. So whatever opens, folds or arrives late above the view
 * changes the height of a row, never the number of rows.
 */
export type TranscriptRow = {
  key: string
  /** The id of the turn, or of the group of prompts, that the row belongs to. */
  groupId: string
} & RowContent

export type RowContent =
  | { kind: "prompt"; item: AcpMessageSegment; delivery?: PromptDelivery }
  | { kind: "prompt-attachments"; attachments: readonly AcpAttachmentPart[] }
  /** The first row of an assistant turn, even if there is nothing to show in it. */
  | {
      kind: "turn-head"
      turn: AcpAssistantTurn
      timing?: TurnTiming
      run?: RunRecord
      admission?: ChatAdmission
    }
  | {
      kind: "reply"
      itemId: string
      part: AcpMessagePart
      /** Link definitions from other pieces of the same text, such as `[manual]: https://…`. */
      linkDefinitions?: string
      /** Whether the row continues the text of the row above. */
      isContinued: boolean
      isGrowing: boolean
      images?: Images
    }
  | { kind: "thought"; item: AcpThoughtItem }
  | { kind: "plan"; item: AcpPlanItem }
  | { kind: "note"; item: AcpNoteItem }
  | { kind: "permission"; item: AcpPermissionItem }
  | { kind: "tool"; item: AcpToolCallItem; images?: Images }
  /**
   * Consecutive tool calls. The first of their rows has the heading. The others are empty while the group is folded.
   */
  | { kind: "tool-group"; group: ToolCallGroup; from: number; isFolded: boolean; images?: Images }
  | {
      kind: "turn-end"
      turn: AcpAssistantTurn
      timing?: TurnTiming
      failure?: string
      recovery?: RecoveryText
      changedFiles?: readonly TurnFileSummary[]
    }
  | { kind: "recovery"; text: RecoveryText }

/** Images that the row's tool calls have requested, or why there are none. */
type Images = readonly AcpMessageSegment[]

export type RowOf<Kind extends RowContent["kind"]> = Extract<TranscriptRow, { kind: Kind }>

export interface RowSources {
  groups: readonly AcpTurnGroup[]
  timings: Readonly<Record<string, TurnTiming>>
  deliveries: Readonly<Record<string, PromptDelivery>>
  isGroupFolded: (group: ToolCallGroup, foldsByDefault: boolean) => boolean
  recovery?: { groupId: string; text: RecoveryText }
  /** The run whose state is shown, and the turn that it belongs to. */
  run?: { groupId: string; record: RunRecord }
  /** The gateway's state of the latest prompt, shown with its turn. */
  admission?: ChatAdmission
  /** The files that each turn changed, by the turn's id. */
  changedFiles?: ReadonlyMap<string, readonly TurnFileSummary[]>
}

export function buildRows({ admission, ...sources }: RowSources): TranscriptRow[] {
  const { groups } = sources
  // A run has the id of its prompt. So the outcome of a run without a reply isn't shown with the reply before it.
  const concerned =
    admission && isPassingAdmission(admission)
      ? groups.at(-1)
      : groups.find(group => group.kind === "assistant-turn" && group.userMessageId === admission?.runId)
  const rows = groups.flatMap((group, index) => {
    const next = groups[index + 1]
    const answeredPromptId = next?.kind === "assistant-turn" ? next.userMessageId : undefined
    return rowsOf(group, sources, {
      admission: group === concerned ? admission : undefined,
      answeredPromptId,
    })
  })
  // The agent waits for the answers, so open questions come last: files and queued prompts would push them out of view.
  const questions = rows.filter(isOpenQuestion)
  return questions.length > 0 ? [...rows.filter(row => !isOpenQuestion(row)), ...questions] : rows
}

const isOpenQuestion = (row: TranscriptRow) => row.kind === "permission" && row.item.status === "pending"

/**
 * Caches each group's rows with the values that they depend on: while one turn grows, the rows of the others stay the
 * same.
 */
const known = new WeakMap<AcpTurnGroup, { parts: unknown[]; rows: TranscriptRow[] }>()

interface GroupPlace {
  admission?: ChatAdmission
  /** The id of the prompt that the next group answers. */
  answeredPromptId?: string
}

function rowsOf(
  group: AcpTurnGroup,
  sources: Omit<RowSources, "admission">,
  { admission, answeredPromptId }: GroupPlace,
): TranscriptRow[] {
  const { timings, deliveries, isGroupFolded } = sources
  const run = sources.run?.groupId === group.id ? sources.run.record : undefined
  const recovery = sources.recovery?.groupId === group.id ? sources.recovery.text : undefined
  const changedFiles = sources.changedFiles?.get(group.id)
  const promptId = group.kind === "user" ? undefined : group.userMessageId
  const delivery = deliveries[promptId ?? ""]
  const state = group.kind === "user" ? deliveries : timings[promptId ?? ""]
  const parts = [state, delivery, answeredPromptId, isGroupFolded, run, recovery, admission, changedFiles]
  const before = known.get(group)
  if (before?.parts.every((part, index) => part === parts[index])) return before.rows

  const contents =
    group.kind === "user"
      ? promptRows(group, { deliveries, answeredPromptId, admission, recovery })
      : turnRows(group, { timings, delivery, isGroupFolded, run, admission, recovery, changedFiles })
  const rows = contents.map(([key, content]) => ({ key, groupId: group.id, ...content }))
  known.set(group, { parts, rows })
  return rows
}

/** How many tool calls of a group share a row. */
export const toolsPerRow = 20

type KeyedContent = [key: string, content: RowContent]

interface PromptSources extends Pick<RowSources, "deliveries">, GroupPlace {
  recovery?: RecoveryText
}

function promptRows(
  { id, items, attachments }: AcpUserGroup,
  { deliveries, answeredPromptId, admission, recovery }: PromptSources,
): KeyedContent[] {
  // The gateway has the prompt, but its concurrency limit is reached.
  const waiting = admission?.state === "queued" ? ({ status: "queued" } as const) : undefined
  const rows: KeyedContent[] = items.map(item => {
    const delivery = deliveries[item.messageId] ?? (item === items.at(-1) ? waiting : undefined)
    // The reason why a reply was interrupted is shown at its end.
    const isToldBelow = item.messageId === answeredPromptId && delivery?.status === "failed"
    return [item.id, { kind: "prompt", item, delivery: isToldBelow ? undefined : delivery }]
  })
  if (attachments.length > 0) rows.push([`files:${id}`, { kind: "prompt-attachments", attachments }])
  if (recovery) rows.push([`recovery:${id}`, { kind: "recovery", text: recovery }])
  return rows
}

interface TurnSources extends Pick<RowSources, "timings" | "isGroupFolded" | "admission"> {
  delivery?: PromptDelivery
  run?: RunRecord
  recovery?: RecoveryText
  changedFiles?: readonly TurnFileSummary[]
}

function turnRows(turn: AcpAssistantTurn, sources: TurnSources): KeyedContent[] {
  const { id, userMessageId } = turn
  const { timings, delivery, run, admission, recovery, isGroupFolded, changedFiles } = sources
  const failure = delivery?.status === "failed" ? delivery.error : undefined
  const timing = userMessageId === undefined ? undefined : timings[userMessageId]
  const isRunning = timing?.status === "running"
  const { items, imagesOf } = imagesByCall(turn.items, isRunning)
  const rows: KeyedContent[] = [[`head:${id}`, { kind: "turn-head", turn, timing, run, admission }]]

  for (const item of groupConsecutiveToolCalls(items)) {
    if (item.kind === "tool-call-group") {
      const foldsByDefault = shouldCollapseToolGroup(item.items, timing?.status, items)
      const isFolded = isGroupFolded(item, foldsByDefault)
      for (let from = 0; from < item.items.length; from += toolsPerRow) {
        const isEnd = from + toolsPerRow >= item.items.length
        const images = isEnd ? imagesOf(item.items) : undefined
        rows.push([`${item.id}/${from}`, { kind: "tool-group", group: item, from, isFolded, images }])
      }
    } else if (item.kind === "message-segment") {
      rows.push(...replyRows(item, isRunning && item === items.at(-1), imagesOf([item])))
    } else if (item.kind === "tool-call") {
      rows.push([item.id, { kind: "tool", item, images: imagesOf([item]) }])
    } else rows.push([item.id, { kind: item.kind, item } as RowContent])
  }
  rows.push([`end:${id}`, { kind: "turn-end", turn, timing, failure, recovery, changedFiles }])
  return rows
}

/** Returns the rows of a reply. A long text takes several. */
function replyRows(item: AcpMessageSegment, isGrowing: boolean, images?: Images): KeyedContent[] {
  const pieces = item.parts.flatMap((part): ReplyPiece[] => {
    if (part.kind !== "markdown") return [{ part }]
    const visible = visiblePart(part, isGrowing)
    return visible ? partPieces(visible) : []
  })
  const growing = isGrowing ? pieces.findLastIndex(({ isNotes }) => !isNotes) : -1
  return pieces.map(({ part, linkDefinitions }, index) => [
    index === 0 ? item.id : `${item.id}/${index}`,
    {
      kind: "reply",
      itemId: item.id,
      part,
      linkDefinitions,
      isContinued: index > 0 && part.kind === "markdown" && pieces[index - 1]!.part.kind === "markdown",
      isGrowing: index === growing,
      images: index === pieces.length - 1 ? images : undefined,
    },
  ])
}

interface ReplyPiece extends Partial<Omit<PartPiece, "part">> {
  part: AcpMessagePart
}
