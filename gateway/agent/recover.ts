import { randomUUID } from "node:crypto"
import { broadcastAgentEvents } from "../server/agent-events.ts"
import { readEntry } from "../sessions/index-file.ts"
import { readMessages } from "../sessions/transcript.ts"
import { findTool } from "../tools/index.ts"
import { type ActiveRun, runsOf } from "./active-run.ts"
import { callsOf } from "./conversation.ts"
import { askAgain } from "./permissions.ts"
import { acceptRun, tellStart } from "./run.ts"
import { newestRun, type RunRecord, runById } from "./runs-table.ts"

type Answer = { accepted: boolean; state: "recovering" | "unsafe" | "already_terminal" | "not_found" }

const recovering: Answer = { accepted: true, state: "recovering" }
const alreadyTerminal: Answer = { accepted: false, state: "already_terminal" }

const remindEvery = 60_000

/** The application lost sight of a run, or sees no progress in it. */
export function recoverRun(sessionKey: string, runId: string): Answer {
  // Asked twice, the answer is the run that already goes on with this one.
  const active = runsOf(sessionKey).find(run => [run.runId, run.resumedFromRunId].includes(runId))
  const record = runById(sessionKey, runId)
  if (active) {
    afterAnswer(() => remind(active))
    return recovering
  }
  if (!record || !readEntry(sessionKey)) return { accepted: false, state: "not_found" }
  if (record.outcome === "completed") {
    afterAnswer(() => tellAgain(record))
    return recovering
  }
  const wasCut = record.outcome === "length" || record.reason === "gateway_interrupted"
  if (!wasCut || newestRun(sessionKey)?.runId !== runId) return alreadyTerminal
  if (openCalls(sessionKey).some(mayHaveChangedSomething)) return { accepted: false, state: "unsafe" }
  afterAnswer(() =>
    acceptRun({ sessionKey, runId: randomUUID(), origin: record.origin, resumedFromRunId: runId }),
  )
  return recovering
}

/** The application begins to wait for a sign of the run when it has the answer. */
const afterAnswer = (work: () => void) => void setTimeout(work, 20)

/**
 * Says that the run is going. A slow local model may need minutes for its first word, and after one recovery
 * the application gives a silent run only 90 seconds: so it is told again until the run ends.
 */
function remind(run: ActiveRun) {
  if (!runsOf(run.sessionKey).includes(run)) return
  tellStart(run)
  askAgain(run)
  clearInterval(run.reminder)
  run.reminder = setInterval(() => (run.waitsFor ? tellStart(run) : undefined), remindEvery)
  run.done.finally(() => clearInterval(run.reminder))
}

function tellAgain({ runId, sessionKey, origin, acceptedAt, updatedAt }: RunRecord) {
  const run = { runId, sessionKey, origin, promptIsOpen: () => false }
  broadcastAgentEvents({ type: "started", startedAt: acceptedAt }, run)
  broadcastAgentEvents({ type: "ended", outcome: "completed", endedAt: updatedAt }, run)
}

/** The calls of the last step that have no result: they were at work when the program died. */
function openCalls(sessionKey: string) {
  const messages = readMessages(sessionKey)
  const last = messages.findLast(message => message.role === "assistant")
  const answered = new Set(
    messages.flatMap(message => (message.role === "toolResult" ? [message.toolCallId] : [])),
  )
  return last ? callsOf(last).filter(call => !answered.has(call.id)) : []
}

function mayHaveChangedSomething({ name }: { name: string }) {
  const tool = findTool(name)
  return !tool || Boolean(tool.writes || tool.dangerous)
}
