import type { RunEvent, RunInfo, RunListener } from "./run-events.ts"

type Piece = Extract<RunEvent, { type: "text" | "thought" }>
type Held = { piece: Piece; run: RunInfo; timer?: NodeJS.Timeout }

const isPiece = (event: RunEvent): event is Piece => event.type === "text" || event.type === "thought"

const isContinued = (one: Piece, next: Piece) => one.type === next.type && one.messageId === next.messageId

/**
 * Returns a listener that joins the pieces of a text that arrive within `pause` milliseconds (a throttle). The pause
 * can depend on the text so far. Other events are passed on immediately, in their order. `flush` passes on all pending
 * text.
 */
export function batchText(
  listener: RunListener,
  pause: (text: string) => number,
): RunListener & { flush: () => void } {
  const heldTexts = new Map<string, Held>()
  const flush = (runId: string) => {
    const held = heldTexts.get(runId)
    if (!held) return
    clearTimeout(held.timer)
    heldTexts.delete(runId)
    listener(held.piece, held.run)
  }
  const join: RunListener = (event, run) => {
    const held = heldTexts.get(run.runId)
    if (held && isPiece(event) && isContinued(held.piece, event)) {
      held.piece = { ...event, delta: held.piece.delta + event.delta }
      return
    }
    flush(run.runId)
    if (!isPiece(event)) return listener(event, run)
    heldTexts.set(run.runId, {
      piece: event,
      run,
      timer: setTimeout(() => flush(run.runId), pause(event.text)),
    })
  }
  return Object.assign(join, { flush: () => heldTexts.keys().toArray().forEach(flush) })
}

export const paragraphs = (text: string) => text.split(/\n{2,}/)

/**
 * Returns a listener that holds reasoning back until a paragraph is complete: the page shows each piece as a block of
 * its own.
 */
export function batchParagraphs(listener: RunListener): RunListener {
  const rests = new Map<string, { piece: Piece; rest: string }>()
  const emit = (piece: Piece, run: RunInfo, text: string) => {
    if (text.trim()) listener({ ...piece, delta: text.trim() }, run)
  }
  return (event, run) => {
    const held = rests.get(run.runId)
    const continued = held && event.type === "thought" && isContinued(held.piece, event)
    if (held && !continued) {
      rests.delete(run.runId)
      emit(held.piece, run, held.rest)
    }
    if (event.type !== "thought") return listener(event, run)
    const parts = paragraphs((continued ? held.rest : "") + event.delta)
    const rest = parts.pop() ?? ""
    for (const part of parts) emit(event, run, part)
    rests.set(run.runId, { piece: event, rest })
  }
}
