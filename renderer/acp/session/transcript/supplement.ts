/**
 * Adds what only the gateway's transcript knows: how long the turns took, which replies failed, and the files and
 * images that replies name. It is read after a load and after each reply.
 */

import { transcriptToSessionUpdates } from "../../../chat-state/session-updates.ts"
import { sleep } from "../../../core/sleep.ts"
import { reduceAcpSessionUpdates } from "../../timeline/reducer.ts"
import { setTimeline } from "../attachments.ts"
import { imageEvidence } from "../image-evidence.ts"
import { getSession, isShownAndLoaded, setSession } from "../session-store.ts"
import { trace } from "../trace.ts"
import type { SessionRef } from "../types.ts"
import { markFailedPrompts } from "./mark-failed-prompts.ts"
import {
  collectMediaCandidates,
  collectTranscriptTurns,
  isInterSession,
  matchMediaTurns,
} from "./media-turns.ts"
import { projectMedia } from "./project-media.ts"
import { readTranscript, type Transcript, type TranscriptReading } from "./read-transcript.ts"
import { messagesOf, turnTimingsFromTranscript } from "./user-turns.ts"

/** Milliseconds. The transcript is read at least twice after a reply, and again as long as images are missing. */
const retryDelays = [1500, 3000, 5000, 8000, 13000, 21000, 30000, 30000, 30000, 30000]

/** A long chat can have hundreds of files, and those of its last replies shouldn't have to wait for all others. */
const filesAtOnce = 20

let counter = 0
/** The ids of the latest reads, of all turns and of a single one. Older ones are outdated. */
const latest = { session: 0, turn: 0 }

export function cancelSupplements(): void {
  latest.session = 0
  latest.turn = 0
}

export function supplementSession(session: SessionRef): void {
  const id = ++counter
  latest.session = id
  const isCurrent = () => latest.session === id && isShownAndLoaded(session.sessionKey, session.generation)
  runInBackground(supplement({ ...session, id, isCurrent }))
}

export function supplementTurn(session: SessionRef, liveMessageId: string): void {
  const id = ++counter
  latest.turn = id
  const isCurrent = () => latest.turn === id && isShownAndLoaded(session.sessionKey, session.generation)
  runInBackground(followTurn({ ...session, id, liveMessageId, isCurrent }))
}

async function followTurn(reading: TranscriptReading): Promise<void> {
  await supplement(reading)
  for (const delay of retryDelays) {
    await sleep(delay)
    if (!reading.isCurrent()) return
    await supplement(reading)
    if (!imageEvidence.source?.hasOpenTasks(reading.sessionKey)) return
  }
}

function runInBackground(work: Promise<void>): void {
  work.catch(error => console.error("The chat's transcript could not be read:", error))
}

async function supplement(reading: TranscriptReading): Promise<void> {
  if (!reading.isCurrent()) return
  const transcript = await readTranscript(reading)
  if (!transcript) return
  if (!reading.liveMessageId) {
    showStoredMessages(reading, transcript)
    showTimings(transcript)
    markFailedPrompts(reading.sessionKey, transcript.messages)
  }
  await showFiles(reading, transcript)
}

/** Shows the gateway's transcript if the agent has forgotten the session. */
function showStoredMessages(reading: TranscriptReading, { messages }: Transcript): void {
  const { timeline } = getSession()
  if (timeline.itemOrder.length > 0) return
  const conversation = messages.filter(message => !isInterSession(message))
  const updates = transcriptToSessionUpdates(reading.sessionKey, conversation)
  if (updates.length === 0) {
    const reason = "empty-or-unavailable"
    trace("transcript-history:fallback-failed", "projection", reading, { reason })
    return
  }
  setTimeline(
    reduceAcpSessionUpdates(
      timeline,
      updates.map(notification => ({ notification, historical: true })),
    ),
  )
  trace("transcript-history:fallback-used", "projection", reading, { messageCount: updates.length })
}

function showTimings({ timings }: Transcript): void {
  if (timings.length === 0) return
  const { timeline, turnTimingsByUserMessageId: known } = getSession()
  const running = Object.entries(known).filter(([, { status }]) => status === "running")
  setSession({
    turnTimingsByUserMessageId: {
      ...known,
      ...turnTimingsFromTranscript(timeline, timings),
      ...Object.fromEntries(running),
    },
  })
}

async function showFiles(reading: TranscriptReading, { messages }: Transcript): Promise<void> {
  const { sessionKey, liveMessageId, isCurrent } = reading
  const images = imageEvidence.source?.readTranscript({ sessionKey, messages, isCurrent })
  const executionCwd = getSession().cwd ?? ""
  const stored = collectTranscriptTurns(messages)
  const storedKeys = new Set(stored.map(({ key }) => key))
  // Of a long chat, only the last messages of the transcript are read. The timeline has all of them.
  const earlier = collectTranscriptTurns(messagesOf(getSession().timeline)).filter(
    ({ key }) => !storedKeys.has(key),
  )
  const mediaTurns = [...earlier, ...stored]
    .map(turn => ({
      key: turn.key,
      candidates: collectMediaCandidates(turn, { executionCwd, suppressed: images?.candidates }),
    }))
    .filter(({ candidates }) => candidates.length > 0)
  const matches = matchMediaTurns(getSession().timeline, mediaTurns, liveMessageId)
  traceMatches(reading, mediaTurns, matches)

  // The user sees the end of the chat first.
  const files = matches
    .toReversed()
    .flatMap(({ turnId, candidates }) => candidates.map(candidate => ({ turnId, candidate })))
  while (files.length > 0) {
    if (!isCurrent()) return
    await projectMedia(reading, files.splice(0, filesAtOnce))
  }
  await images?.project()
}

type WithCandidates = readonly { candidates: readonly unknown[] }[]

function traceMatches(reading: TranscriptReading, found: WithCandidates, matches: WithCandidates): void {
  const record = (event: string, details: Record<string, unknown>) =>
    trace(`brantlix-media:${event}`, "projection", reading, { source: "brantlix-media", ...details })
  const rejectedCount = Math.max(0, found.length - matches.length)
  record("history-request-succeeded", {
    candidateCount: found.flatMap(({ candidates }) => candidates).length,
    matchedCount: matches.length,
    rejectedCount,
  })
  if (rejectedCount > 0) record("turn-rejected", { reason: "unmatched-user-anchor", rejectedCount })
  const reason = reading.liveMessageId ? "live-user-identity" : "reverse-user-occurrence"
  for (const { candidates } of matches) {
    record("turn-matched", { reason, candidateCount: candidates.length })
  }
}
