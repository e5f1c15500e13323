import { lineEnding } from "../../tools/text-file.ts"

/*
 * The diary is a text that the user edits, too. It is split at its horizontal rules (a line of hyphens), each of which
 * begins an entry, and joined again without any other change.
 */

const begin = "<!-- brantlix:dreaming:diary:start -->"
const end = "<!-- brantlix:dreaming:diary:end -->"
const backfilled = "<!-- brantlix:dreaming:backfill -->"

export const emptyDiary = `# Dreams\n\n${begin}\n\n${end}\n`

type NewEntry = { day: string; text: string; isBackfilled?: boolean }

type Entry = { day?: string; isBackfilled: boolean; source: string }

/** Splits the diary into its entries. `head` is the text before the first rule. */
function splitDiary(text: string) {
  const from = text.indexOf(begin)
  const to = from < 0 ? -1 : text.indexOf(end, from)
  const [start, stop] = to < 0 ? [0, text.length] : [from + begin.length, to]
  const [first = "", ...others] = text.slice(start, stop).split(/^(?=[ \t]*-{3,}[ \t]*\r?$)/m)
  const entries = others.flatMap(withoutAddition).map(toEntry)
  return { head: text.slice(0, start) + first, entries, tail: text.slice(stop) }
}

/** Separates a backfilled list from what the user has written below it without a rule. */
function withoutAddition(source: string): string[] {
  const from = source.indexOf(backfilled)
  if (from < 0) return [source]
  // The line of the marker, and the list below it.
  const [own] = /^.*\n?\s*(?:- .*\n?\s*)*/.exec(source.slice(from))!
  return [source.slice(0, from + own.length), source.slice(from + own.length)].filter(Boolean)
}

const toEntry = (source: string): Entry => ({
  day: /^[ \t]*\*(\d{4}-\d\d-\d\d)\*[ \t]*\r?$/m.exec(source)?.[1],
  isBackfilled: source.includes(backfilled),
  source,
})

export const entriesIn = (text: string) => splitDiary(text).entries

/** Adds entries, the newest first. An entry that the user has dated in another way keeps its place. */
export function addEntries(text: string, added: NewEntry[]): string {
  const { head, entries, tail } = splitDiary(text)
  const newLine = lineEnding(text)
  for (const { day, ...entry } of added) {
    const next = entries.findIndex(other => other.day && other.day <= day)
    const source = `---\n\n*${day}*\n\n${entry.isBackfilled ? `${backfilled}\n\n` : ""}${escapeText(entry.text)}\n\n`
    entries.splice(next < 0 ? entries.length : next, 0, toEntry(source.replaceAll("\n", newLine)))
  }
  // The user's last line may lack a line break.
  const parts = [head, ...entries.map(({ source }) => source)].filter(Boolean)
  return parts.map(part => (part.endsWith("\n") ? part : part + newLine)).join("") + tail
}

/** Removes the matching entries. `kept` is the number of the others, without empty ones. */
export function removeEntries(text: string, isMeant: (entry: Entry) => boolean) {
  const { head, entries, tail } = splitDiary(text)
  const kept = entries.filter(entry => !isMeant(entry))
  return {
    text: kept.length === entries.length ? text : [head, ...kept.map(({ source }) => source), tail].join(""),
    removed: entries.length - kept.length,
    kept: kept.filter(({ source }) => wordsOf(source)).length,
  }
}

/** Returns a test that is true for an entry with the same text as one that it was called with before. */
export function isRepeated(): (entry: Entry) => boolean {
  const seen = new Set<string>()
  return ({ source }) => {
    const words = wordsOf(source)
    const wasSeen = words !== "" && seen.has(words)
    seen.add(words)
    return wasSeen
  }
}

const wordsOf = (source: string) =>
  source
    .replace(/^\s*-{3,}/, "")
    .replace(/\s+/g, " ")
    .trim()

/** Returns notes as a Markdown list. */
export const listOf = (notes: { text: string }[]) => notes.map(({ text }) => `- ${text}`).join("\n")

/**
 * Removes rules and disables HTML comments in a text: a rule would begin another entry, and a comment can be one of the
 * diary's markers.
 */
const escapeText = (text: string) => text.replace(/^[ \t]*-{3,}[ \t]*$/gm, "").replaceAll("<!--", "<! --")
