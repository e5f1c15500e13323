import { randomUUID } from "node:crypto"
import { runOfPrompt, runsOf } from "../agent/active-run.ts"
import { onRunEvent } from "../agent/emit.ts"
import { answerQuestion, repeatQuestion } from "../agent/permissions.ts"
import { acceptRun, cancelRuns, eventsToReplay } from "../agent/run.ts"
import type { Feature } from "../features/feature.ts"
import { batchParagraphs, batchText } from "../protocol/batch-text.ts"
import type { PromptBlock } from "../protocol/messages.ts"
import type { RunEnd, RunListener } from "../protocol/run-events.ts"
import { type Connection, connections, sendEvent } from "../server/connection.ts"
import { type Methods, optionalText, textParam } from "../server/methods.ts"
import { isStopping } from "../server/stop.ts"
import { ensureEntry, readEntry } from "../sessions/index-file.ts"
import { recordFolder } from "../sessions/session-folders.ts"
import { withRecords } from "../sessions/transcript.ts"
import { sessionFolder } from "../sessions/workspaces.ts"
import { gatewayGone } from "./gateway-gone.ts"
import { promptText } from "./prompt-text.ts"
import { replay, replayQueued } from "./replay.ts"
import { messageChunk, type Update, updatesFor } from "./updates.ts"

/** Keys of the sessions that each ACP child has open. */
const openSessions = new WeakMap<Connection, Set<string>>()

function open(connection: Connection, sessionKey: string) {
  openSessions.set(connection, (openSessions.get(connection) ?? new Set()).add(sessionKey))
}

const connectionsWith = (sessionKey: string) =>
  [...connections].filter(one => openSessions.get(one)?.has(sessionKey))

const sendUpdate = (connection: Connection, sessionKey: string, update: Update) =>
  sendEvent(connection, "acp.update", { sessionKey, update })

/** Relays only runs of ACP prompts: the chat doesn't show what tasks and channels do in its session. */
const relayEvents: RunListener = (event, { sessionKey, origin }) => {
  if (origin !== "acp") return
  for (const connection of connectionsWith(sessionKey)) {
    for (const update of updatesFor(event)) sendUpdate(connection, sessionKey, update)
    if (event.type === "question") {
      const { questionId, toolCall, options } = event
      sendEvent(connection, "acp.question", { sessionKey, questionId, toolCall, options })
    }
    if (event.type === "test acp exit") sendEvent(connection, "acp.exit", { code: event.code })
  }
}

const batchedRelay = batchText(batchParagraphs(relayEvents), () => 30)

/** Returns the updates of active runs that the transcript doesn't cover yet. */
function activeRunUpdates(sessionKey: string): Update[] {
  batchedRelay.flush()
  const events = eventsToReplay(sessionKey).filter(([, run]) => run.origin === "acp")
  return events.flatMap(([event], index) => {
    // Leaves out the last paragraph of unfinished reasoning, which is relayed once it is complete.
    const isOpen = event.type === "thought" && index === events.length - 1
    return updatesFor(
      isOpen
        ? { ...event, delta: event.delta.slice(0, Math.max(0, event.delta.lastIndexOf("\n\n"))) }
        : event,
    )
  })
}

function openWithHistory(connection: Connection, sessionKey: string) {
  // Closes the session first: `activeRunUpdates` flushes held-back text to open sessions, and that text is part of this
  // history.
  openSessions.get(connection)?.delete(sessionKey)
  const isRunning = runsOf(sessionKey).length > 0
  const updates = [
    ...replay(sessionKey, isRunning),
    ...activeRunUpdates(sessionKey),
    ...replayQueued(sessionKey),
  ]
  for (const update of updates) sendUpdate(connection, sessionKey, update)
  open(connection, sessionKey)
}

const methods: Methods = {
  "acp.create": (params, connection) => {
    const sessionKey = textParam(params, "sessionKey")
    recordFolder(sessionKey, ensureEntry(sessionKey).sessionId, textParam(params, "cwd"))
    open(connection, sessionKey)
  },

  /** Sends the history before the response. With `silent`, only reopens a session that the child has already shown. */
  "acp.load": async (params, connection) => {
    const sessionKey = textParam(params, "sessionKey")
    const entry = readEntry(sessionKey)
    recordFolder(sessionKey, entry?.sessionId ?? sessionKey, textParam(params, "cwd"))
    if (params.silent) open(connection, sessionKey)
    else await withRecords(sessionKey, () => openWithHistory(connection, sessionKey))
  },

  "acp.prompt": async (params, connection) => {
    const sessionKey = textParam(params, "sessionKey")
    const runId = optionalText(params, "messageId") ?? randomUUID()
    if (!Array.isArray(params.prompt)) throw new Error('invalid params: "prompt" must be a list')
    const blocks = params.prompt as PromptBlock[]
    open(connection, sessionKey)
    // Repeats open questions. If the child that showed them is gone, they would block the chat for ever.
    for (const run of runsOf(sessionKey)) repeatQuestion(run)
    const text = promptText(blocks, params.prefixCwd ? sessionFolder(sessionKey) : undefined)
    const promptIsOpen = () => connection.socket.readyState === connection.socket.OPEN
    const request = { sessionKey, runId, origin: "acp" as const, text, prompt: blocks, promptIsOpen }
    // The application resends a prompt if its response was lost. The run may still be active.
    const run = runOfPrompt(sessionKey, runId) ?? acceptRun(request)
    run.promptIsOpen = promptIsOpen
    for (const block of blocks) sendUpdate(connection, sessionKey, messageChunk("user", runId, block))
    const end = await run.done
    // The run was interrupted, not cancelled: the application recovers it from the next gateway.
    if (end.outcome === "aborted" && isStopping()) throw new Error(gatewayGone)
    return promptResponse(end)
  },

  "acp.cancel": params => {
    cancelRuns(textParam(params, "sessionKey"), run => run.origin === "acp")
  },

  "acp.answer": params => answerQuestion(textParam(params, "questionId"), optionalText(params, "optionId")),
}

function promptResponse(end: RunEnd) {
  if (end.outcome === "failed") throw Object.assign(new Error(end.message), { code: end.code })
  return { stopReason: { completed: "end_turn", length: "max_tokens", aborted: "cancelled" }[end.outcome] }
}

export const acpRelay: Feature = {
  name: "acp",
  methods,
  start: () => void onRunEvent(batchedRelay),
}
