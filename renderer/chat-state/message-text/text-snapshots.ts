// While a reply streams in, each text block can be a growing snapshot, which repeats the block before it.

export const normalizedText = (value: unknown): string =>
  typeof value === "string" ? value.replaceAll("\r\n", "\n").trim() : ""

/** Removes the blocks that a neighbouring one repeats in full. */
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

/** Returns what each block adds to the one before it. */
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
