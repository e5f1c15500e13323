/** The gateway's response with the diary's file. */
export interface DreamDiary {
  found?: boolean
  path?: string
  content?: string
}

interface DreamDiaryEntry {
  id: string
  /** As written in the diary, or "". */
  date: string
  summary: string
}

const [startMark, endMark] = [
  "<!-- brantlix:dreaming:diary:start -->",
  "<!-- brantlix:dreaming:diary:end -->",
]
const headings = ["what happened", "reflections", "candidates", "possible lasting updates"]
const dateLine = /^\*([^*]+)\*$/

/** Returns the diary's entries, which are separated by lines such as "---". Leaves out empty ones. */
export function parseDreamDiary(content: string | undefined): DreamDiaryEntry[] {
  return extractDreamDiaryBody(content ?? "")
    .split(/^[^\S\n]*-{3,}[^\S\n]*$/m)
    .map(readEntry)
    .filter(({ summary }) => summary)
}

/**
 * Returns the text between the diary's two marks, since the file can contain more. Without both marks, the whole file
 * is the diary.
 */
function extractDreamDiaryBody(content: string): string {
  const start = content.indexOf(startMark)
  const end = content.indexOf(endMark, start)
  return start < 0 || end < 0 ? content : content.slice(start + startMark.length, end)
}

function readEntry(block: string, index: number): DreamDiaryEntry {
  const lines = block
    .split("\n")
    .map(line => line.trim())
    .filter(line => !/^(#|<!--)/.test(line) && !headings.includes(line.toLowerCase()))
    .map(withoutDecoration)
    .filter(Boolean)
  const dated = lines.findIndex(line => dateLine.test(line))
  const date = dateLine.exec(lines[dated] ?? "")?.[1] ?? ""
  const summary = lines.filter((_, line) => line !== dated).slice(0, 3)
  return { id: `${date || "entry"}-${index}`, date, summary: summary.join(" ") }
}

/** Removes references in brackets and the bullet of a list. */
const withoutDecoration = (line: string) =>
  line
    .replace(/\[[^\]]*\]/g, "")
    .replace(/^[-*]\s+/, "")
    .trim()
