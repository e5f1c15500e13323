import { log } from "../core/log.ts"
import type { RunEvent, RunListener } from "../protocol/run-events.ts"
import { appendMessage } from "../sessions/transcript.ts"
import type { ActiveRun } from "./active-run.ts"
import { appendPiece, deleteDraft } from "./reply-drafts.ts"

const listeners = new Set<RunListener>()

export function onRunEvent(listener: RunListener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/**
 * Notifies all listeners after writing to disk. A failed write throws: a step that isn't saved must neither be shown
 * nor acted on.
 */
export function emit(run: ActiveRun, event: RunEvent) {
  if (event.type === "text" || event.type === "thought") appendPiece(run.sessionKey, event.messageId, event)
  if (event.type === "message") {
    appendMessage(run.sessionKey, event.message, event.prompt)
    deleteDraft(event.message.id)
  }
  run.lastEventAt = Date.now()
  run.eventsToReplay = updateEventsToReplay(run.eventsToReplay, event)
  const { runId, sessionKey, origin, isGuest, promptIsOpen } = run
  for (const listener of listeners) {
    try {
      listener(event, { runId, sessionKey, origin, isGuest, promptIsOpen })
    } catch (error) {
      log.error(`A listener of run ${run.runId} failed: ${(error as Error).stack}`)
    }
  }
}

/**
 * Adds an event to those that a listener needs if it joins while the run is active, and removes those that it replaces.
 */
function updateEventsToReplay(events: RunEvent[], event: RunEvent): RunEvent[] {
  switch (event.type) {
    case "text":
    case "thought":
      return [...events.filter(old => old.type !== event.type), { ...event, delta: event.text }]
    case "message":
      return event.message.role === "assistant"
        ? events.filter(
            ({ type }) => !/^(text|thought|summed up|pictures missed|little room|only talks)$/.test(type),
          )
        : events
    case "summed up":
    case "pictures missed":
    case "little room":
    case "only talks":
    case "tool started":
      return [...events, event]
    case "question":
    case "question answered":
    case "approval": {
      const rest = events.filter(old => !isQuestion(old))
      const isOpen = event.type === "question" || (event.type === "approval" && event.status === "pending")
      return isOpen ? [...rest, event] : rest
    }
    case "tool output":
    case "tool ended": {
      const rest = events.filter(old => {
        // A question that nobody answered ends with its call.
        if (isQuestion(old)) return false
        const isOutdated =
          old.type === "tool output" || (event.type === "tool ended" && old.type === "tool started")
        return !(isOutdated && old.toolCallId === event.toolCallId)
      })
      return event.type === "tool output" ? [...rest, event] : rest
    }
    default:
      return events
  }
}

/** Whether an event is about a question. A run has at most one that is open. */
const isQuestion = ({ type }: RunEvent) => type === "question" || type === "approval"
