import i18next from "i18next"

/** The gateway's methods that maintain the diary and the signals derived from the notes. */
export const dreamsMaintenanceMethods = {
  backfill: "doctor.memory.backfillDreamDiary",
  dedupe: "doctor.memory.dedupeDreamDiary",
  repair: "doctor.memory.repairDreamingArtifacts",
  resetGrounded: "doctor.memory.resetGroundedShortTerm",
  resetDiary: "doctor.memory.resetDreamDiary",
}

export type MaintenanceAction = keyof typeof dreamsMaintenanceMethods

/** The fields of each response that contain the counts. Their names differ between versions of the gateway. */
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

/** Returns the result of an action as a message for the user. */
export function describeOutcome(action: MaintenanceAction, response: unknown): string {
  const counts: [string, number][] = Object.entries(countFields[action]).map(([name, fields]) => [
    name,
    pickCount(response, fields),
  ])
  return i18next.t(`dreams:actions.${action}Success`, { ...Object.fromEntries(counts) })
}

function pickCount(response: unknown, fields: string[]): number {
  const values = fields.map(field => (response as Record<string, unknown> | null | undefined)?.[field])
  return values.find((value): value is number => Number.isFinite(value)) ?? 0
}
