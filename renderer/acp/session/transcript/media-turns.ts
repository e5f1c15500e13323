import {
  contentText,
  isInterSessionUserMessage,
  normalizeUserTurnText,
} from "../../../../common/user-turn-text.ts"
import { asRecord, asText } from "../../timeline/typed-fields.ts"
import type { AcpTimeline } from "../../timeline/types.ts"
import { fnv1aHex } from "./fnv1a.ts"
import { findMediaLines } from "./media-lines.ts"
import { collectAcpUserTurns, turnKeys } from "./user-turns.ts"

export interface MediaCandidate {
  evidenceId: string
  transcriptMessageId?: string
  uri: string
  /** Its index among the files of the turn. */
  order: number
}

export interface TranscriptTurn {
  key: string
  /** The user's message and everything up to the next one. */
  messages: readonly Record<string, unknown>[]
}

export function collectTranscriptTurns(messages: readonly unknown[]): TranscriptTurn[] {
  const turns: Record<string, unknown>[][] = []
  for (const message of messages.map(asRecord)) {
    if (!message) continue
    if (roleOf(message) !== "user") turns.at(-1)?.push(message)
    else if (!isInterSessionUserMessage(message)) turns.push([message])
  }
  const keys = turnKeys(turns.map(([prompt]) => normalizeUserTurnText(contentText(prompt!.content))))
  return turns.map((messages, index) => ({ key: keys[index]!, messages }))
}

/** Whether a message belongs to a notice, so it is neither the user's nor a reply. */
export function isInterSession(message: unknown): boolean {
  const { content, provenance } = asRecord(message) ?? {}
  return isInterSessionUserMessage({ content, provenance })
}

const roleOf = ({ role }: Record<string, unknown>) => asText(role)?.toLowerCase()

interface Options {
  executionCwd: string
  /** Paths and URLs that are shown as images, not as files. */
  suppressed?: ReadonlySet<string>
}

export function collectMediaCandidates(turn: TranscriptTurn, options: Options): MediaCandidate[] {
  const { executionCwd, suppressed } = options
  return turn.messages
    .filter(message => roleOf(message) === "assistant" && !isInterSession(message))
    .flatMap(message => {
      const text = contentText(message.content)
      const transcriptMessageId = asText(message.id) || undefined
      const source = transcriptMessageId
        ? `id:${transcriptMessageId}`
        : message.timestamp
          ? `timestamp:${message.timestamp}`
          : `content:${fnv1aHex(text)}`
      return findMediaLines(text, executionCwd)
        .filter(({ uri }) => !suppressed?.has(uri))
        .map(({ line, uri }) => ({ seed: `${source}:${line}:${uri}`, transcriptMessageId, uri }))
    })
    .map(({ seed, transcriptMessageId, uri }, order) => {
      const evidence = JSON.stringify([...JSON.parse(turn.key), seed])
      return { evidenceId: `brantlix-media:${fnv1aHex(evidence)}`, transcriptMessageId, uri, order }
    })
}

export interface MediaTurn {
  key: string
  candidates: MediaCandidate[]
}

/**
 * Finds the timeline's turns that the files belong to, or only the one that `liveMessageId` began. Returns the ids of
 * their prompts' items. Skips ambiguous matches.
 */
export function matchMediaTurns(
  timeline: AcpTimeline,
  mediaTurns: readonly MediaTurn[],
  liveMessageId?: string,
): { turnId: string; candidates: MediaCandidate[] }[] {
  const all = collectAcpUserTurns(timeline)
  // A prompt that was retried after a later one has two turns, and the reply is in the last one.
  const turns =
    liveMessageId === undefined ? all : all.filter(({ turnId }) => turnId === liveMessageId).slice(-1)
  return mediaTurns.flatMap(({ key, candidates }) => {
    const matches = turns.filter(turn => turn.key === key)
    return matches.length === 1 ? { turnId: matches[0]!.itemId, candidates } : []
  })
}
