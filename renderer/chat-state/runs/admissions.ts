import type { ChatAdmission, ChatAdmissionState } from "../../../common/chat-admission.ts"

/** The gateway's records of the prompts that it has accepted, by idempotency key. */
export type Admissions = Record<string, ChatAdmission>

const ranks: Record<ChatAdmissionState, number> = {
  accepted: 0,
  queued: 1,
  running: 2,
  completed: 3,
  failed: 3,
  cancelled: 3,
}

export const isUnfinished = ({ state }: ChatAdmission): boolean => ranks[state] < 3

/** Returns the newer admission of a prompt. Its state never goes back, and the first final one stays. */
export function mergeAdmission(known: ChatAdmission | undefined, incoming: ChatAdmission): ChatAdmission {
  if (!known) return incoming
  if (known.idempotencyKey !== incoming.idempotencyKey) return known
  const step = ranks[incoming.state] - ranks[known.state]
  const isNewer = known.state === incoming.state ? incoming.updatedAt > known.updatedAt : step > 0
  return isNewer ? incoming : known
}

/** Returns the same object if nothing has changed. */
export function withAdmissions(admissions: Admissions, incoming: readonly ChatAdmission[]): Admissions {
  let changed = admissions
  for (const admission of incoming) {
    const { idempotencyKey: key } = admission
    const merged = mergeAdmission(changed[key], admission)
    if (merged !== changed[key]) changed = { ...changed, [key]: merged }
  }
  return changed
}

/** Returns the prompt of a session that the gateway is answering or, failing that, the next one in the queue. */
export function activeAdmission(
  admissions: Admissions,
  sessionKey: string,
  exceptRunId?: string | null,
): ChatAdmission | undefined {
  const active = Object.values(admissions)
    .filter(one => one.sessionKey === sessionKey && isUnfinished(one) && one.runId !== exceptRunId)
    .sort((one, other) => one.sequence - other.sequence)
  return active.findLast(({ state }) => state === "running") ?? active[0]
}

/**
 * Returns the prompts that the gateway no longer lists as unfinished, marked as interrupted: their end was never
 * reported.
 */
export const interruptedAdmissions = (
  admissions: Admissions,
  sessionKey: string,
  { listed, requestedAt }: { listed: readonly ChatAdmission[]; requestedAt: number },
): ChatAdmission[] =>
  Object.values(admissions)
    .filter(one => one.sessionKey === sessionKey && isUnfinished(one) && one.updatedAt < requestedAt)
    .filter(one => !listed.some(({ idempotencyKey }) => idempotencyKey === one.idempotencyKey))
    .map(one => ({ ...one, state: "failed", reason: "gateway_interrupted", updatedAt: requestedAt }))
