import i18next from "i18next"

/** Each keeps the diary or what is derived from it in order. */
export const dreamsMaintenanceMethods = {
  backfill: "doctor.memory.backfillDreamDiary",
  dedupe: "doctor.memory.dedupeDreamDiary",
  repair: "doctor.memory.repairDreamingArtifacts",
  resetGrounded: "doctor.memory.resetGroundedShortTerm",
  resetDiary: "doctor.memory.resetDreamDiary",
}

export type MaintenanceAction = keyof typeof dreamsMaintenanceMethods

/** Where the numbers of each outcome stand, which has changed from gateway to gateway. */
const countFields: Record<MaintenanceAction, Record<string, string[]>> = {
  backfill: { count: ["written", "created", "count"] },
  dedupe: {
    removed: ["removedEntries", "removed", "removedCount", "duplicatesRemoved"],
    kept: ["keptEntries", "kept", "keptCount"],
  },
  repair: {},
  resetGrounded: { count: ["removedShortTermEntries", "cleared", "removed", "count"] },
  resetDiary: { count: ["removedEntries", "removed", "removedCount", "count"] },
}

/** What was done, as a sentence. */
export function describeOutcome(action: MaintenanceAction, answer: unknown): string {
  const counts: [string, number][] = Object.entries(countFields[action]).map(([name, fields]) => [
    name,
    pickCount(answer, fields),
  ])
  return i18next.t(`dreams:actions.${action}Success`, { ...Object.fromEntries(counts) })
}

function pickCount(answer: unknown, fields: string[]): number {
  const values = fields.map(field => (answer as Record<string, unknown> | null | undefined)?.[field])
  return values.find((value): value is number => Number.isFinite(value)) ?? 0
}
