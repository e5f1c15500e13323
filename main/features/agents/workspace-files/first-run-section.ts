const heading = /^#{1,6}\s/

/** Removes the heading "First Run" and the first paragraph below it. What follows belongs to the rest of the file. */
export function stripFirstRunSection(text: string): string {
  const lines = text.split("\n")
  const start = lines.findIndex(line => line.trim() === "## First Run")
  if (start < 0) return text
  const isBlank = (index: number) => lines[index]?.trim() === ""
  const isHeading = (index: number) => heading.test(lines[index] ?? "")
  let next = start + 1
  while (isBlank(next)) next++
  while (next < lines.length && !isBlank(next) && !isHeading(next)) next++
  while (isBlank(next)) next++
  const rest = stripFirstRunSection(lines.slice(next).join("\n"))
  return [...lines.slice(0, start), rest].join("\n").replaceAll(/\n{3,}/g, "\n\n")
}
