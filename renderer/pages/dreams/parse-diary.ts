/** The answer about the diary's file. */
export interface DreamDiary {
  found?: boolean
  path?: string
  content?: string
}

interface DreamDiaryEntry {
  id: string
  /** As the diary writes it; can be empty. */
  date: string
  summary: string
}

const [startMark, endMark] = [
  "<!-- brantlix:dreaming:diary:start -->",
  "<!-- brantlix:dreaming:diary:end -->",
]
const headings = ["what happened", "reflections", "candidates", "possible lasting updates"]
const dateLine = /^\*([^*]+)\*$/

export function parseDreamDiary(content: string | undefined): DreamDiaryEntry[] {
  return extractDreamDiaryBody(content ?? "")
    .split(/^[^\S\n]*-{3,}[^\S\n]*$/m)
    .map(readEntry)
    .filter(({ summary }) => summary)
}

/** The file can hold more than the diary, which then stands between two marks. */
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

/** Without references in brackets and the mark of a list. */
const withoutDecoration = (line: string) =>
  line
    .replace(/\[[^\]]*\]/g, "")
    .replace(/^[-*]\s+/, "")
    .trim()
