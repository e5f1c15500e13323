import type { ChatAdmission, ChatAdmissionState } from "../../../common/chat-admission.ts"

/** How far the gateway is with each message, by the message's id. */
export type Admissions = Record<string, ChatAdmission>

const ranks: Record<ChatAdmissionState, number> = {
  accepted: 0,
  queued: 1,
  running: 2,
  completed: 3,
  failed: 3,
  cancelled: 3,
}

export const isActive = ({ state }: ChatAdmission): boolean => ranks[state] < 3

/** The first end counts, and nothing goes back. */
export function mergeAdmission(known: ChatAdmission | undefined, incoming: ChatAdmission): ChatAdmission {
  if (!known) return incoming
  if (known.idempotencyKey !== incoming.idempotencyKey) return known
  const step = ranks[incoming.state] - ranks[known.state]
  const isNewer = known.state === incoming.state ? incoming.updatedAt > known.updatedAt : step > 0
  return isNewer ? incoming : known
}

/** The same object when nothing is new. */
export function withAdmissions(admissions: Admissions, incoming: readonly ChatAdmission[]): Admissions {
  let changed = admissions
  for (const admission of incoming) {
    const { idempotencyKey: key } = admission
    const merged = mergeAdmission(changed[key], admission)
    if (merged !== changed[key]) changed = { ...changed, [key]: merged }
  }
  return changed
}

/** What the gateway does in a session, else what it will do next. */
export function activeAdmission(
  admissions: Admissions,
  sessionKey: string,
  exceptRunId?: string | null,
): ChatAdmission | undefined {
  const active = Object.values(admissions)
    .filter(one => one.sessionKey === sessionKey && isActive(one) && one.runId !== exceptRunId)
    .sort((one, other) => one.sequence - other.sequence)
  return active.findLast(({ state }) => state === "running") ?? active[0]
}

/** The gateway names all that it has still to do. What it doesn't name any more ended without a word. */
export const interruptedAdmissions = (
  admissions: Admissions,
  sessionKey: string,
  { named, askedAt }: { named: readonly ChatAdmission[]; askedAt: number },
): ChatAdmission[] =>
  Object.values(admissions)
    .filter(one => one.sessionKey === sessionKey && isActive(one) && one.updatedAt < askedAt)
    .filter(one => !named.some(({ idempotencyKey }) => idempotencyKey === one.idempotencyKey))
    .map(one => ({ ...one, state: "failed", reason: "gateway_interrupted", updatedAt: askedAt }))
