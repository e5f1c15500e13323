import { baselineOf } from "../../chat-state/file-baselines.ts"
import { canBeContinued, joinReplies } from "../../chat-state/message-text/interrupted-replies.ts"
import { firstQueuedIndex } from "../../chat-state/turn/turn-messages.ts"
import type { ChatMessage } from "../../chat-state/types.ts"
import { collectFileChanges } from "../../files/file-changes.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import type { ChildTranscripts } from "./child-runs.ts"
import { liveRows } from "./live-rows.ts"
import { type LiveChat, readLiveTurn } from "./live-turn.ts"
import { streamStart } from "./reply-stream.ts"
import { type TurnRow, withMark } from "./row-content.ts"
import { type GroupOfTurn, groupOfTurn, type RunGroup } from "./run-group.ts"
import { type PageTurn, type SplitChat, type SplitSource, splitTurns } from "./split-turns.ts"
import { cachedSteps } from "./step-cache.ts"
import { leadingRows, turnRows } from "./turn-rows.ts"

export interface ShownTurn {
  turn: PageTurn
  /** The index of the turn's prompt among the chat's messages. */
  start: number
  group: RunGroup | undefined
  files: readonly PreviewFile[]
  rows: readonly TurnRow[]
}

/** All that the page shows of a chat. */
export interface Conversation {
  leading: readonly TurnRow[]
  turns: readonly ShownTurn[]
  /** Whether a reply is in progress. */
  isBusy: boolean
  isImagePending: boolean
  /** The turn that is being answered, or was answered last. */
  current: PageTurn | undefined
  /** Whether the reply is complete, but the turn still counts as in progress. See `endStaleTurn`. */
  isStale: boolean
}

/** Returns what the page shows of a chat. While a reply streams in, only its own turn is computed again. */
export function readConversation(
  chat: LiveChat,
  transcripts: ChildTranscripts,
  now: number,
  workspacePath?: string,
): Conversation {
  const { currentSessionKey: sessionKey, sending, pendingFinal } = chat
  const split = splitChat(chat)
  const current = currentTurn(split, firstQueuedIndex(chat))
  const joined = joinInterruptedReply(split.turns[current], chat)
  const live = readLiveTurn(joined.turn, joined.chat, now)
  const startedAt = streamStart(chat)
  const state = (isBusy: boolean) => ({ sending, pendingFinal, isBusy, startedAt })
  let isBusy = sending || live.isImagePending

  const turns = split.turns.map((turn, number): ShownTurn => {
    const start = split.starts[number]!
    const files = filesOf(turn, workspacePath)
    if (number !== current) return { start, ...finishedTurn(sessionKey, turn, transcripts, files) }
    const { turn: begun = turn } = joined
    const found = groupOfTurn(begun, live, transcripts, cachedSteps(sessionKey, turn.key))
    if (found.group?.isActive && !live.isComplete) isBusy = true
    const rows = turnRows(begun, found, files, liveRows(begun, found.group, live, state(isBusy)))
    return { turn, start, group: found.group, files, rows }
  })
  const before = rowsBefore(split.leading)
  const added = turns.length > 0 ? [] : liveRows(undefined, undefined, live, state(isBusy))
  return {
    leading: added.length > 0 ? [...before, ...withMark(added, before.length > 0)] : before,
    turns,
    isBusy,
    isImagePending: live.isImagePending,
    current: split.turns[current],
    isStale: live.isStale,
  }
}

/** Joins an interrupted reply with the text that continues it. */
function joinInterruptedReply(
  turn: PageTurn | undefined,
  chat: LiveChat,
): { turn?: PageTurn; chat: LiveChat } {
  const last = turn?.replies.at(-1)
  const { streamingMessage: next } = chat
  if (!last || !next || next.id === last.id || !canBeContinued(last)) return { turn, chat }
  return {
    turn: { ...turn!, replies: turn!.replies.slice(0, -1) },
    chat: { ...chat, streamingMessage: joinReplies(last, next) },
  }
}

const leadingRowCache = new WeakMap<readonly ChatMessage[], readonly TurnRow[]>()

function rowsBefore(messages: readonly ChatMessage[]): readonly TurnRow[] {
  const rows = leadingRowCache.get(messages) ?? leadingRows(messages)
  leadingRowCache.set(messages, rows)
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

/** Returns the index of the turn that is being answered, or was answered last. */
const currentTurn = ({ starts }: SplitChat, firstWaiting: number): number =>
  starts.findLastIndex(start => start < firstWaiting)

const finishedTurnCache = new WeakMap<
  PageTurn,
  { transcripts: ChildTranscripts; view: Omit<ShownTurn, "start"> }
>()

function finishedTurn(
  sessionKey: string,
  turn: PageTurn,
  transcripts: ChildTranscripts,
  files: readonly PreviewFile[],
): Omit<ShownTurn, "start"> {
  const known = finishedTurnCache.get(turn)
  if (known?.transcripts === transcripts && known.view.files === files) return known.view
  const found: GroupOfTurn = groupOfTurn(turn, undefined, transcripts, cachedSteps(sessionKey, turn.key))
  const view = { turn, group: found.group, files, rows: turnRows(turn, found, files) }
  finishedTurnCache.set(turn, { transcripts, view })
  return view
}

const fileCache = new WeakMap<PageTurn, { workspacePath?: string; files: readonly PreviewFile[] }>()

/** Returns the files that the agent changed in a turn. */
function filesOf(turn: PageTurn, workspacePath: string | undefined): readonly PreviewFile[] {
  const known = fileCache.get(turn)
  if (known && known.workspacePath === workspacePath) return known.files
  const { prompt, replies } = turn
  const before = (path: string) => baselineOf(replies, path, workspacePath)
  const files = collectFileChanges([prompt, ...replies], 0, replies.length, before, workspacePath)
  fileCache.set(turn, { workspacePath, files })
  return files
}
