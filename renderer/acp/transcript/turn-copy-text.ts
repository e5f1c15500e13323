import type { AcpTimelineItem } from "../timeline/types.ts"
import { visiblePart } from "./visible-part.ts"

/** Returns the text that is copied for a turn: the agent's replies, without reasoning and tool calls. */
export function turnCopyText(items: readonly AcpTimelineItem[]): string {
  const isWritten = (text: string) => text.trim() !== ""
  return items
    .filter(item => item.kind === "message-segment")
    .map(({ parts }) =>
      parts
        .filter(part => part.kind === "markdown")
        .map(part => visiblePart(part)?.text ?? "")
        .filter(isWritten)
        .join("\n\n"),
    )
    .filter(isWritten)
    .join("\n\n")
}
