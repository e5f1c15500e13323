export interface ExecutionStep {
  /** A later step with the same id updates the earlier one. */
  id: string
  /** The tool's name, the title of a command, patch or approval, or a fixed text such as "Message". */
  label: string
  status: "running" | "completed" | "error"
  kind: "tool" | "message" | "thinking" | "system"
  detail?: string
  /** The nesting level, from 1. */
  depth: number
  /** The id of the step to which this one belongs, or `topStep`. */
  parentId?: string
  /** The URL that a "web_fetch" step has read. */
  url?: string
  approvalResolution?: "auto-allowed" | "auto-allow-failed"
}

export const topStep = "agent-run"

const maxDetailLength = 4000

/** Returns a value as the text of a step's detail, or undefined if it is empty. */
export function stepDetailText(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined
  if (typeof value === "string") return value.trim() || undefined
  const text = toJson(value) ?? String(value)
  return text.length > maxDetailLength ? `${text.slice(0, maxDetailLength)}…` : text
}

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, null, 2)
  } catch {
    return undefined
  }
}

/** Adds a step, or updates the earlier one with the same id. */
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
