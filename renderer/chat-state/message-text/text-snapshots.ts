/** Streaming writes each block of text as a growing snapshot, so blocks that follow each other often repeat. */

export const normalizedText = (value: unknown): string =>
  typeof value === "string" ? value.replaceAll("\r\n", "\n").trim() : ""

/** The blocks without those that a later one repeats in full. */
export function collapseTextSnapshots(texts: readonly string[]): string[] {
  const kept: string[] = []
  for (const text of texts) {
    const next = normalizedText(text)
    const last = normalizedText(kept.at(-1))
    if (!next || last.startsWith(next)) continue
    if (next.startsWith(last)) kept.pop()
    kept.push(text)
  }
  return kept
}

/** What each block adds to those before it. */
export function incrementalTextSegments(texts: readonly string[]): string[] {
  const segments: string[] = []
  let whole = ""
  for (const next of texts.map(normalizedText)) {
    if (!next || whole.startsWith(next)) continue
    const added = whole && next.startsWith(whole) ? next.slice(whole.length).trim() : next
    if (added) segments.push(added)
    whole = next
  }
  return segments
}
