import type { AcpTimelineItem } from "../timeline/types.ts"
import { writtenPart } from "./written-part.ts"

/** What the agent wrote in a turn, as it is copied: its answers without thoughts and tools. */
export function turnCopyText(items: readonly AcpTimelineItem[]): string {
  const isWritten = (text: string) => text.trim() !== ""
  return items
    .filter(item => item.kind === "message-segment")
    .map(({ parts }) =>
      parts
        .filter(part => part.kind === "markdown")
        .map(part => writtenPart(part)?.text ?? "")
        .filter(isWritten)
        .join("\n\n"),
    )
    .filter(isWritten)
    .join("\n\n")
}
