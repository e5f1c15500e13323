import { baselineOf } from "../../chat-state/file-baselines.ts"
import { firstWaitingIndex } from "../../chat-state/turn/turn-messages.ts"
import type { ChatMessage } from "../../chat-state/types.ts"
import { collectFileChanges } from "../../files/file-changes.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import type { ChildTranscripts } from "./child-runs.ts"
import { keptSteps } from "./graph-cache.ts"
import { liveRows } from "./live-rows.ts"
import { type LiveChat, readLiveTurn } from "./live-turn.ts"
import { type TurnRow, withMark } from "./row-content.ts"
import { type GroupOfTurn, groupOfTurn, type RunGroup } from "./run-group.ts"
import { streamStart } from "./stream.ts"
import { leadingRows, turnRows } from "./turn-rows.ts"
import { type PageTurn, type SplitChat, type SplitSource, splitTurns } from "./turns.ts"

export interface ShownTurn {
  turn: PageTurn
  /** Where its question stands among the messages. */
  start: number
  group: RunGroup | undefined
  files: readonly PreviewFile[]
  rows: readonly TurnRow[]
}

/** All that the page shows of a chat. */
export interface Conversation {
  leading: readonly TurnRow[]
  turns: readonly ShownTurn[]
  /** A reply is under way. */
  isBusy: boolean
  isImagePending: boolean
  /** The reply is there, and the chat still counts as waiting for it. */
  isStale: boolean
}

/** While a reply streams in, only its own turn is worked out anew. */
export function readConversation(chat: LiveChat, transcripts: ChildTranscripts, now: number): Conversation {
  const { currentSessionKey: sessionKey, sending, pendingFinal } = chat
  const split = splitChat(chat)
  const current = currentTurn(split, firstWaitingIndex(chat))
  const live = readLiveTurn(split.turns[current], chat, now)
  const startedAt = streamStart(chat)
  const state = (isBusy: boolean) => ({ sending, pendingFinal, isBusy, startedAt })
  let isBusy = sending || live.isImagePending

  const turns = split.turns.map((turn, number): ShownTurn => {
    const start = split.starts[number]!
    if (number !== current) return { start, ...finishedTurn(sessionKey, turn, transcripts, filesOf(turn)) }
    const found = groupOfTurn(turn, live, transcripts, keptSteps(sessionKey, turn.key))
    const files = filesOf(turn)
    if (found.group?.isActive && !live.isComplete) isBusy = true
    const rows = turnRows(turn, found, files, liveRows(turn, found.group, live, state(isBusy)))
    return { turn, start, group: found.group, files, rows }
  })
  const before = rowsBefore(split.leading)
  const added = turns.length > 0 ? [] : liveRows(undefined, undefined, live, state(isBusy))
  return {
    leading: added.length > 0 ? [...before, ...withMark(added, before.length > 0)] : before,
    turns,
    isBusy,
    isImagePending: live.isImagePending,
    isStale: live.isStale,
  }
}

const known = new WeakMap<readonly ChatMessage[], readonly TurnRow[]>()

function rowsBefore(messages: readonly ChatMessage[]): readonly TurnRow[] {
  const rows = known.get(messages) ?? leadingRows(messages)
  known.set(messages, rows)
  return rows
}

let last: { source: SplitSource; split: SplitChat } | undefined

function splitChat(source: SplitSource): SplitChat {
  const { currentSessionKey, messages, hasMoreHistory } = source
  const isKnown =
    last?.source.currentSessionKey === currentSessionKey &&
    last.source.messages === messages &&
    last.source.hasMoreHistory === hasMoreHistory
  if (last && isKnown) return last.split
  const split = splitTurns(source, last?.split.turns)
  last = { source, split }
  return split
}

/** The one that is being answered, or was answered last. */
const currentTurn = ({ starts }: SplitChat, firstWaiting: number): number =>
  starts.findLastIndex(start => start < firstWaiting)

const finished = new WeakMap<PageTurn, { transcripts: ChildTranscripts; view: Omit<ShownTurn, "start"> }>()

function finishedTurn(
  sessionKey: string,
  turn: PageTurn,
  transcripts: ChildTranscripts,
  files: readonly PreviewFile[],
): Omit<ShownTurn, "start"> {
  const known = finished.get(turn)
  if (known?.transcripts === transcripts) return known.view
  const found: GroupOfTurn = groupOfTurn(turn, undefined, transcripts, keptSteps(sessionKey, turn.key))
  const view = { turn, group: found.group, files, rows: turnRows(turn, found, files) }
  finished.set(turn, { transcripts, view })
  return view
}

const knownFiles = new WeakMap<PageTurn, readonly PreviewFile[]>()

/** The files that the agent changed in a turn. */
function filesOf(turn: PageTurn): readonly PreviewFile[] {
  const known = knownFiles.get(turn)
  if (known) return known
  const { question, replies } = turn
  const files = collectFileChanges([question, ...replies], 0, replies.length, path =>
    baselineOf(replies, path),
  )
  knownFiles.set(turn, files)
  return files
}
