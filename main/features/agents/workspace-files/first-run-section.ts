const heading = /^#{1,6}\s/

/** Removes each heading "First Run" with the first paragraph below it. What follows belongs to the rest of the file. */
export function stripFirstRunSection(text: string): string {
  const lines = text.split("\n")
  const isBlank = (index: number) => lines[index]?.trim() === ""
  const isHeading = (index: number) => heading.test(lines[index] ?? "")
  const kept: string[] = []
  let isStripped = false
  // One pass: in somebody else's workspace, the text can have thousands of these headings.
  for (let next = 0; next < lines.length; ) {
    const line = lines[next++]!
    if (line.trim() !== "## First Run") {
      kept.push(line)
      continue
    }
    isStripped = true
    while (isBlank(next)) next++
    while (next < lines.length && !isBlank(next) && !isHeading(next)) next++
    while (isBlank(next)) next++
    if (next === lines.length) kept.push("")
  }
  return isStripped ? kept.join("\n").replaceAll(/\n{3,}/g, "\n\n") : text
}
