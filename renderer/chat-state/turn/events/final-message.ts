/*
 * Turns a complete message of the active reply into one change of the chat. `handleFinalMessage`
 * has `changeBy` work out that change, writes it in a single update, and reloads the history if
 * the reply is over or no message came. Tool results and tool steps leave the turn waiting for
 * more. The files that tool results yield gather in `pendingToolImages` until a message that isn't
 * a step takes them along.
 */
import { getChat, setChat } from "../../chat-store.ts"
import { attachFailures } from "../../failed-calls.ts"
import { attachBaselines } from "../../file-baselines.ts"
import { dedupeAttachments } from "../../files/attached-files.ts"
import { extractMarkdownImageUrls } from "../../files/markdown-images.ts"
import { liveToolResultFiles } from "../../files/tool-results.ts"
import { noteLiveChange } from "../../history/load/load-state.ts"
import { reloadHistory } from "../../history/load-history.ts"
import { isHiddenChatMessage, isToolOnlyMessage, isToolUseMessage } from "../../history/turn-predicates.ts"
import { contentBlocksText } from "../../message-text/message-content.ts"
import { isToolResultRole } from "../../message-text/visibility.ts"
import { workspaceOf } from "../../session-workspace.ts"
import type { AttachedFile, ChatMessage, ChatState } from "../../types.ts"
import { endTurn, withReplacedStream, withStreamedReply } from "../transitions.ts"
import { messagesOfRun, turnKeyOf, withTurnMessage } from "../turn-messages.ts"
import { mergeToolRecords, toolRecordsFromMessage } from "./tool-records.ts"

/** Handles a complete message of a reply: a step, a tool result, or the reply itself. */
export function handleFinalMessage(runId: string, message: ChatMessage | undefined): void {
  const chat = getChat()
  noteLiveChange(chat.currentSessionKey)
  const change = changeBy(chat, runId, message)
  setChat(change)
  // The history adds to a reply, for example the files that it names.
  if (!message || change.sending !== undefined) reloadHistory()
}

/**
 * Only computes the change and writes nothing. `sending` can only get into the result through
 * `endOf`, and the caller recognises the end of the turn by it.
 */
function changeBy(chat: ChatState, runId: string, message: ChatMessage | undefined): Partial<ChatState> {
  if (!message) return { ...withoutStream(chat), pendingFinal: true }
  const isToolUse = isToolUseMessage(message)
  // The message has nothing to show, so its streamed text is removed, too.
  if (!isToolUse && isHiddenChatMessage(message)) return endOf({ ...chat, streamingMessage: null })

  const streamingTools = mergeToolRecords(chat.streamingTools, toolRecordsFromMessage(message, "final"))
  if (isToolResultRole(message.role)) {
    // The streamed message comes first, then the run's messages from last to first, so the search
    // for the result's files begins at the latest step.
    const steps = [chat.streamingMessage, ...messagesOfRun(chat.messages, runId).toReversed()]
    const files = liveToolResultFiles(message, steps, workspaceOf(chat.currentSessionKey))
    const pendingToolImages = dedupeAttachments([...chat.pendingToolImages, ...files])
    // The result itself isn't added to the messages here. It only adds baselines and failures to
    // those already shown, including what was streamed.
    const messages = attachFailures(attachBaselines(withStreamedReply(chat), [message]), [message])
    return { ...withoutStream(chat), messages, pendingFinal: true, streamingTools, pendingToolImages }
  }
  const isStep = isToolUse || isToolOnlyMessage(message)
  // A step gets no files. They stay in `pendingToolImages` for the reply that follows.
  const messages = withReply(chat, runId, { message, files: isStep ? [] : chat.pendingToolImages })
  // `withReply` has already put the message in the list, so the growing copy is dropped before the
  // turn ends.
  if (!isStep) return endOf({ ...chat, messages, streamingMessage: null })
  return { messages, streamingText: "", streamingMessage: null, pendingFinal: true, streamingTools }
}

const endOf = (chat: ChatState) => endTurn(chat, { ...chat, sessionKey: chat.currentSessionKey })

const withoutStream = (chat: ChatState): Partial<ChatState> => ({
  messages: withStreamedReply(chat),
  streamingText: "",
  streamingMessage: null,
})

interface Reply {
  message: ChatMessage
  /** The files that the turn's tools have produced for the reply. */
  files: AttachedFile[]
}

function withReply(chat: ChatState, runId: string, { message, files }: Reply): ChatMessage[] {
  const messages = withReplacedStream(chat, message)
  // Without an id of its own, the reply of run `r1` becomes `run-r1`, the same each time. Tool
  // steps add the time, as one run can have several.
  const id = message.id || `run-${runId}${isToolUseMessage(message) ? `-tool-${Date.now()}` : ""}`
  const turnKey = turnKeyOf(messages, chat.currentSessionKey, runId)
  const shownUrls = extractMarkdownImageUrls(contentBlocksText(message.content))
  // A file whose URL the reply already shows as a Markdown image would appear twice. Files without
  // a URL are kept.
  const added = files.filter(({ externalUrl }) => !externalUrl || !shownUrls.includes(externalUrl))
  return withTurnMessage(messages, runId, {
    ...message,
    role: message.role || "assistant",
    id,
    _turnKey: turnKey,
    _runId: runId,
    _renderKey: `${turnKey}:message:${id}:0`,
    ...(added.length > 0 && { _attachedFiles: [...(message._attachedFiles ?? []), ...added] }),
  })
}
