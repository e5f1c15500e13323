export const phases = ["light", "rem", "deep"] as const
export type Phase = (typeof phases)[number]

/** When each phase runs, as cron expressions. */
export const phaseTimes: Record<Phase, string> = {
  light: "0 */2 * * *",
  rem: "0 3 * * *",
  deep: "30 3 * * *",
}
