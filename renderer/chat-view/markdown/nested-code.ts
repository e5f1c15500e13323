/**
 * A text in Markdown that is shown as code often has code of its own, between the same three marks. Its first end would
 * end the whole, so the outer marks get a fourth one.
 */
export function keepNestedCode(text: string): string {
  if (!/^[ \t]*```(?:markdown|md)[ \t]*$/im.test(text) || text.includes("````")) return text
  const lines = text.split("\n")
  let outer: number | undefined
  let isWithin = false
  let hasCode = false
  const lengthen = (index: number) => {
    lines[index] = lines[index]!.replace("```", "````")
  }
  for (const [index, line] of lines.entries()) {
    const language = /^\s*```([^`]*)$/.exec(line)?.[1]?.trim()
    if (language === undefined) continue
    if (outer === undefined) {
      // Other code ends at the next marks, and only those after it begin something again.
      if (isWithin) isWithin = language !== ""
      else if (/^(?:markdown|md)$/i.test(language)) outer = index
      else isWithin = true
    } else if (language || isWithin) {
      if (!isWithin && !hasCode) lengthen(outer)
      hasCode = true
      isWithin = language !== ""
    } else {
      if (hasCode) lengthen(index)
      outer = undefined
      hasCode = false
    }
  }
  return lines.join("\n")
}
