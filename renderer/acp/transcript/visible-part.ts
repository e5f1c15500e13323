import { findMediaLines } from "../session/transcript/media-lines.ts"
import type { AcpMarkdownPart } from "../timeline/types.ts"

/** Lines with a relative path count only if there is a folder. Any folder will do to find them. */
const someFolder = "/"

/** A cache, so that an unchanged part gives the same object each time. */
const visibleParts = new WeakMap<AcpMarkdownPart, AcpMarkdownPart | undefined>()

/**
 * Returns an agent's text without the lines that name files (`MEDIA:/some/file`), since these are shown as cards.
 * Returns undefined if nothing else is left. In a growing text, the last line is removed as well if it may become such
 * a line.
 */
export function visiblePart(part: AcpMarkdownPart, isGrowing = false): AcpMarkdownPart | undefined {
  const shown = isGrowing ? withoutPartialMediaLine(part) : part
  if (shown !== part && !shown.text.trim()) return undefined
  if (!/media:/i.test(shown.text)) return shown
  if (!visibleParts.has(shown)) visibleParts.set(shown, withoutMediaLines(shown))
  return visibleParts.get(shown)
}

function withoutMediaLines(part: AcpMarkdownPart): AcpMarkdownPart | undefined {
  const found = new Set(findMediaLines(part.text, someFolder).map(({ line }) => line))
  if (found.size === 0) return part
  const text = part.text
    .split("\n")
    .filter((_, line) => !found.has(line))
    .join("\n")
    .trimEnd()
  return text ? { kind: "markdown", text } : undefined
}

function withoutPartialMediaLine(part: AcpMarkdownPart): AcpMarkdownPart {
  const start = part.text.lastIndexOf("\n") + 1
  if (!/^\s*(?:M|ME|MED|MEDI|MEDIA|media:.*)$/i.test(part.text.slice(start))) return part
  const before = part.text.slice(0, start)
  // In a code block, the line is text like any other: there, `findMediaLines` doesn't find even a complete one.
  const isCode = findMediaLines(`${before}MEDIA:/`, someFolder).at(-1)?.line !== before.split("\n").length - 1
  return isCode ? part : { kind: "markdown", text: before }
}
