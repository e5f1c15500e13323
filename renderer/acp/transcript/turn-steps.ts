import i18next from "i18next"
import { type ExecutionStep, topStep } from "../../chat-view/execution-graph/steps.ts"
import type { TurnTiming } from "../session/types.ts"
import type { AcpMessagePart, AcpTimelineItem } from "../timeline/types.ts"
import { toolTitle } from "./status-call.ts"

export const maxLabelLength = 160
const maxErrorLength = 320

/** Returns the steps of a turn for its execution graph. */
export function projectTurnSteps(
  items: readonly AcpTimelineItem[],
  timing: TurnTiming | undefined,
): ExecutionStep[] {
  return items.flatMap(item => stepsOf(item, timing?.status === "complete"))
}

function stepsOf(item: AcpTimelineItem, hasEnded: boolean): ExecutionStep[] {
  const place = { id: item.id, depth: 1, parentId: topStep }
  if (item.kind === "thought") {
    const detail = oneLine(markdownText(item.parts), maxLabelLength)
    const label = i18next.t("chat:executionGraph.thinkingLabel")
    const status = hasEnded ? "completed" : "running"
    return [{ ...place, label, kind: "thinking", status, ...(detail && { detail }) }]
  }
  if (item.kind === "tool-call") {
    const label = oneLine(toolTitle(item.title), maxLabelLength) || i18next.t("chat:executionGraph.toolLabel")
    const detail = item.error === undefined ? undefined : oneLine(item.error, maxErrorLength)
    return [
      {
        ...place,
        label,
        kind: "tool",
        status: stepStatus(item.status),
        ...(detail !== undefined && { detail }),
      },
    ]
  }
  if (item.kind === "plan") {
    return item.entries.map((entry, index) => {
      const { content, status } = (entry ?? {}) as Record<string, unknown>
      const label = typeof content === "string" ? oneLine(content, maxLabelLength) : ""
      return {
        ...place,
        id: `${item.id}:${index}`,
        label: label || i18next.t("chat:executionGraph.planLabel"),
        kind: "system",
        status: stepStatus(status),
      }
    })
  }
  return []
}

function stepStatus(status: unknown): ExecutionStep["status"] {
  if (status === "completed") return "completed"
  return status === "failed" || status === "cancelled" ? "error" : "running"
}

const markdownText = (parts: readonly AcpMessagePart[]) =>
  parts
    .filter(part => part.kind === "markdown")
    .map(({ text }) => text)
    .join(" ")

/** Collapses whitespace into single spaces. Truncates a long text, which then ends in dots. */
export function oneLine(text: string, maxLength: number): string {
  const line = text.replace(/\s+/g, " ").trim()
  return line.length > maxLength ? `${line.slice(0, maxLength - 3).replace(/[\uD800-\uDBFF]$/, "")}...` : line
}
