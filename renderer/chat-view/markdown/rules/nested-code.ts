/**
 * Adds a fourth backtick to a Markdown code block that contains code blocks. Agents often mark both with three, so that
 * the first inner end would end the outer block.
 */
export function keepNestedCode(text: string): string {
  if (!/```(?:markdown|md)[ \t]*\n/i.test(text) || text.includes("````")) return text
  const lines = text.split("\n")
  const marks = lines.flatMap((line, index) => {
    const language = /^\s*```([^`]*)$/.exec(line)?.[1]?.trim().toLowerCase()
    return language === undefined ? [] : [{ index, language }]
  })

  const endOfCode = (start: number) => {
    const length = marks.slice(start + 1).findIndex(({ language }) => !language)
    return length < 0 ? marks.length : start + 1 + length
  }
  const beginsCode = (at: number) => {
    const mark = marks[at]
    if (!mark || mark.language) return mark !== undefined
    // A start without a language looks like an end, so the lines around it decide.
    const [before = "", , after = ""] = lines.slice(mark.index - 1, mark.index + 2)
    return /^\s*(?:#.*)?$|:\s*$/.test(before) && after.trim() !== "" && marks[at + 1]?.language === ""
  }

  let at = 0
  while (at < marks.length) {
    const start = at
    if (/^(?:markdown|md)$/.test(marks[start]!.language)) {
      at++
      while (beginsCode(at)) at = endOfCode(at) + 1
      const outer = at > start + 1 ? [marks[start], marks[at]] : []
      for (const mark of outer) if (mark) lines[mark.index] = lines[mark.index]!.replace("```", "````")
    } else at = endOfCode(start)
    at++
  }
  return lines.join("\n")
}
