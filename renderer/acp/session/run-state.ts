import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { BackgroundSession } from "./memory.ts"
import { cancelOpenPermissions } from "./permission-items.ts"
import type { AcpSessionState, TurnTiming } from "./types.ts"

type Timings = AcpSessionState["turnTimingsByUserMessageId"]

export function isRunActive(recovery: AcpRunRecoveryEnvelope | null): boolean {
  return recovery?.state === "recovering" || recovery?.state === "running"
}

/** How agents name the end of a reply that nobody broke off. */
const normalEnds = new Set(["stop", "end_turn", "completed", "done"])

export function isBrokenOff({ state, reason }: AcpRunRecoveryEnvelope): boolean {
  return state === "terminal" && Boolean(reason) && !normalEnds.has(reason!.toLowerCase())
}

/** A session as the report of its run leaves it. */
export function withRunState<Session extends Omit<BackgroundSession, "generation">>(
  session: Session,
  envelope: AcpRunRecoveryEnvelope,
): Session {
  // A run that needs the user's confirmation doesn't go on by itself.
  if (session.recovery?.state === "blocked" && isRunActive(envelope)) return session
  const isActive = isRunActive(envelope)
  const { turnTimingsByUserMessageId: timings, timeline } = session
  return {
    ...session,
    sending: isActive,
    recovering: envelope.state === "recovering",
    recovery: envelope.state === "terminal" ? null : envelope,
    turnTimingsByUserMessageId: isActive ? timings : finishTiming(timings, envelope.messageId),
    // The host has withdrawn the run's questions. Those that still matter are asked again.
    timeline: envelope.state === "running" ? timeline : cancelOpenPermissions(timeline),
  }
}

export function finishTiming(timings: Timings, messageId: string): Timings {
  const timing = timings[messageId]
  if (timing?.status !== "running") return timings
  return { ...timings, [messageId]: completeTiming(timing.startedAtMs) }
}

export function completeTiming(startedAtMs = Date.now()): TurnTiming {
  return { source: "live", status: "complete", durationMs: Math.max(0, Date.now() - startedAtMs) }
}
