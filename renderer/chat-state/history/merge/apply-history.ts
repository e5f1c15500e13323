import { isMainSessionKey } from "../../../../common/session-keys.ts"
import { sleep } from "../../../core/sleep.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { attachFailures } from "../../failed-calls.ts"
import { attachBaselines } from "../../file-baselines.ts"
import { attachMessageRefFiles } from "../../files/message-files.ts"
import { attachToolArgumentFiles } from "../../files/tool-paths.ts"
import { attachToolResultFiles } from "../../files/tool-results.ts"
import { contentBlocksText } from "../../message-text/message-content.ts"
import { isHiddenHistoryMessage } from "../../message-text/visibility.ts"
import { workspaceOf } from "../../session-workspace.ts"
import { truncateTitle } from "../../sessions/title-text.ts"
import { toMillis } from "../../to-millis.ts"
import { noteProgress } from "../../turn/progress.ts"
import { turnByHistory } from "../../turn/turn-by-history.ts"
import type { ChatMessage, ChatState } from "../../types.ts"
import { applySelectedSkills } from "../selected-skill.ts"
import { copyMessages, snapshots } from "../snapshots.ts"
import { assignTurnKeys } from "../turns.ts"
import { olderThan, withKnownKeys, withSameObjects } from "./keep-shown.ts"
import { mergeHistoryTurns } from "./merge-turns.ts"
import { reinsertPendingMessages, updateOutboxByHistory } from "./pending-messages.ts"
import { showMissingPreviews } from "./show-missing-previews.ts"
import { withUnsavedReplies } from "./unsaved-replies.ts"

interface LoadedHistory {
  messages: ChatMessage[]
  thinkingLevel?: string | null
  /** Whether there may be older messages. */
  hasMore: boolean
}

/** Shows the loaded history of the open chat. Newer messages stay, and so do texts that the user has already read. */
export function applyHistory(loaded: LoadedHistory): void {
  const chat = getChat()
  const { currentSessionKey: key } = chat
  updateOutboxByHistory(key, loaded.messages)
  const visible = visibleMessages(loaded.messages)
  const older = loaded.hasMore ? olderThan(visible, chat.messages) : []
  const shown = chat.messages.slice(older.length)
  const known = withKnownKeys(reinsertPendingMessages(key, visible), shown)
  const merged = mergeHistoryTurns(shown, assignTurnKeys(key, known))
  const messages = withSameObjects([...older, ...withUnsavedReplies(merged, shown)], chat.messages)
  const thinkingLevel = loaded.thinkingLevel ?? null

  setChat({
    messages,
    thinkingLevel,
    loading: false,
    hasMoreHistory: older.length > 0 ? chat.hasMoreHistory : loaded.hasMore,
    ...turnByHistory({ ...chat, messages }, visible),
    ...titleAndTime(chat, messages, loaded.hasMore),
  })
  const { messages: now } = getChat()
  if (now === chat.messages) return
  noteProgress()
  snapshots.set(key, { messages: copyMessages(now), thinkingLevel })
  showMissingPreviews(key, now).catch(error => console.warn("Previews could not be loaded:", error))
}

/** Shows those of the loaded messages that are older than the shown ones. */
export async function prependHistory(loaded: readonly ChatMessage[]): Promise<void> {
  const { currentSessionKey: key, messages: shown } = getChat()
  const ids = new Set(shown.flatMap(({ id }) => id ?? []))
  const first = loaded.findIndex(({ id }) => id !== undefined && ids.has(id))
  if (first <= 0) return
  // Includes the first shown message, which takes the files of the tool results above it. Otherwise, they would get a
  // message of their own.
  const older = visibleMessages(loaded.slice(0, first + 1)).filter(({ id }) => id !== loaded[first]?.id)
  // Preparing and rendering the messages both take a while, and the page must handle input in between.
  await sleep(0)
  setChat(({ currentSessionKey, messages }) =>
    currentSessionKey === key ? { messages: assignTurnKeys(key, [...older, ...messages]) } : {},
  )
}

function visibleMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const workspace = workspaceOf(getChat().currentSessionKey)
  const withOutcomes = attachFailures(attachBaselines(applySelectedSkills(messages)))
  const withFiles = attachToolArgumentFiles(attachToolResultFiles(withOutcomes, workspace), workspace)
  return attachMessageRefFiles(
    withFiles.filter(message => !isHiddenHistoryMessage(message)),
    workspace,
  )
}

function titleAndTime(
  chat: ChatState,
  messages: readonly ChatMessage[],
  hasMore: boolean,
): Partial<ChatState> {
  const { currentSessionKey: key, sessionLabels, sessionLastActivity } = chat
  const first = messages.find(({ role }) => role === "user")
  const needsTitle = !hasMore && !isMainSessionKey(key) && !sessionLabels[key]
  const title = needsTitle && truncateTitle(contentBlocksText(first?.content))
  const time = toMillis(messages.at(-1)?.timestamp ?? 0)
  return {
    ...(title && { sessionLabels: { ...sessionLabels, [key]: title } }),
    ...(time > (sessionLastActivity[key] ?? 0) && {
      sessionLastActivity: { ...sessionLastActivity, [key]: time },
    }),
  }
}
