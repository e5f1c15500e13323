export interface ExecutionStep {
  /** A later step with the same id updates the earlier one. */
  id: string
  /** The tool's name, a command's title, or one of a few fixed words. */
  label: string
  status: "running" | "completed" | "error"
  kind: "tool" | "message" | "thinking" | "system"
  detail?: string
  /** From 1. */
  depth: number
  /** The step that this one belongs to; `topStep` for the others. */
  parentId?: string
  /** What a "web_fetch" step read. */
  url?: string
  approvalResolution?: "auto-allowed" | "auto-allow-failed"
}

export const topStep = "agent-run"

const longestDetail = 4000

/** A step's value as text; nothing when there is none. */
export function stepDetailText(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined
  if (typeof value === "string") return value.trim() || undefined
  const text = toJson(value) ?? String(value)
  return text.length > longestDetail ? `${text.slice(0, longestDetail)}…` : text
}

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, null, 2)
  } catch {
    return undefined
  }
}

/** Adds a step, or brings the earlier one with its id up to date. */
export function upsertStep(steps: ExecutionStep[], step: ExecutionStep): void {
  const index = steps.findIndex(({ id }) => id === step.id)
  const known = steps[index]
  if (!known) {
    steps.push(step)
    return
  }
  steps[index] = {
    ...known,
    ...step,
    ...(step.detail === undefined && known.detail !== undefined && { detail: known.detail }),
    ...(step.url === undefined && known.url !== undefined && { url: known.url }),
  }
}
