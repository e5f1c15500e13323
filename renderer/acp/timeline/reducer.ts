import type { Note } from "../../chat-state/types.ts"
import { changeTimeline, type TimelineDraft } from "./draft.ts"
import { addMessageChunk, addThought, setWholeMessage } from "./reduce-messages.ts"
import { addToolContent, setToolCall } from "./reduce-tools.ts"
import { asList, asText } from "./typed-fields.ts"
import type { AcpTimeline } from "./types.ts"

/**
 * An update of the agent's protocol, or one that the gateway has added to it. Each field is validated, whatever the
 * protocol's types say.
 */
export interface SessionUpdate {
  notification: { sessionId: string; update: object }
  /** Set if the update replays something from before the session was loaded. */
  historical?: boolean
}

/** Applies a single update, as in tests. The page applies them in batches, with `reduceAcpSessionUpdates`. */
export function reduceAcpSessionUpdate(
  timeline: AcpTimeline,
  notification: SessionUpdate["notification"],
  { historical } = { historical: false },
): AcpTimeline {
  return reduceAcpSessionUpdates(timeline, [{ notification, historical }])
}

/** Applies updates in one batch, which copies the timeline only once. */
export function reduceAcpSessionUpdates(
  timeline: AcpTimeline,
  updates: readonly SessionUpdate[],
): AcpTimeline {
  return changeTimeline(timeline, draft => {
    for (const { notification, historical = false } of updates) {
      if (notification.sessionId !== timeline.sessionId) continue
      const update = notification.update as Update
      reducers.get(update.sessionUpdate)?.(draft, update, historical)
    }
  })
}

type Update = Record<string, unknown>

/** The reducers, by kind of update. Other kinds are ignored. */
const reducers = new Map<unknown, (draft: TimelineDraft, update: Update, historical: boolean) => void>([
  ["user_message", (draft, update) => setWholeMessage(draft, "user", update)],
  ["agent_message", (draft, update) => setWholeMessage(draft, "assistant", update)],
  ["user_message_chunk", (draft, update) => addMessageChunk(draft, "user", update)],
  ["agent_message_chunk", (draft, update) => addMessageChunk(draft, "assistant", update)],
  ["agent_thought_chunk", addThought],
  ["tool_call", setToolCall],
  ["tool_call_update", setToolCall],
  ["tool_call_content_chunk", addToolContent],
  ["summary", addNote("summedUp")],
  ["missed_pictures", addNote("missedPictures")],
  ["little_room", addNote("littleRoom")],
  ["only_talks", addNote("onlyTalks")],
  ["plan", (draft, { entries }) => setPlan(draft, entries)],
  [
    "available_commands_update",
    (draft, update) => draft.setMetadata({ availableCommands: asList(update.availableCommands) }),
  ],
  [
    "config_option_update",
    (draft, update) => draft.setMetadata({ configOptions: asList(update.configOptions) }),
  ],
  [
    "current_mode_update",
    (draft, update) => draft.setMetadata({ currentModeId: asText(update.currentModeId) }),
  ],
  ["session_info_update", (draft, update) => draft.setMetadata(given(update, "title", "updatedAt"))],
  ["usage_update", (draft, { sessionUpdate: _kind, ...usage }) => draft.setMetadata({ usage })],
])

function addNote(note: Note) {
  return (draft: TimelineDraft, { sessionUpdate, messageId }: Update) =>
    draft.put({ kind: "note", id: `${sessionUpdate}:${messageId}`, note })
}

function setPlan(draft: TimelineDraft, entries: unknown): void {
  draft.closeSegments()
  draft.put({ kind: "plan", id: "plan:current", entries: asList(entries) })
}

function given(update: Update, ...fields: string[]): Update {
  return Object.fromEntries(
    fields.filter(field => Object.hasOwn(update, field)).map(field => [field, update[field]]),
  )
}
