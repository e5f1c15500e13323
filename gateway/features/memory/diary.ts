import { lineEnding } from "../../tools/text-file.ts"

/*
 * The diary is a text that its owner edits too. It is taken apart at its rules (a line of hyphens), each of which
 * begins an entry, and put together again without a change to what was not meant.
 */

const begin = "<!-- brantlix:dreaming:diary:start -->"
const end = "<!-- brantlix:dreaming:diary:end -->"
const backfilled = "<!-- brantlix:dreaming:backfill -->"

export const emptyDiary = `# Dreams\n\n${begin}\n\n${end}\n`

type NewEntry = { day: string; text: string; isBackfilled?: boolean }

type Entry = { day?: string; isBackfilled: boolean; source: string }

/** What stands before the first rule is no entry of ours: `head`. */
function takeApart(text: string) {
  const from = text.indexOf(begin)
  const to = from < 0 ? -1 : text.indexOf(end, from)
  const [start, stop] = to < 0 ? [0, text.length] : [from + begin.length, to]
  const [first = "", ...others] = text.slice(start, stop).split(/^(?=[ \t]*-{3,}[ \t]*\r?$)/m)
  const entries = others.flatMap(withoutAddition).map(toEntry)
  return { head: text.slice(0, start) + first, entries, tail: text.slice(stop) }
}

/** What the owner wrote below a backfilled list, without a rule between, is not a part of it. */
function withoutAddition(source: string): string[] {
  const from = source.indexOf(backfilled)
  if (from < 0) return [source]
  const [own] = /^.*\n?\s*(?:- .*\n?\s*)*/.exec(source.slice(from))!
  return [source.slice(0, from + own.length), source.slice(from + own.length)].filter(Boolean)
}

const toEntry = (source: string): Entry => ({
  day: /^[ \t]*\*(\d{4}-\d\d-\d\d)\*[ \t]*\r?$/m.exec(source)?.[1],
  isBackfilled: source.includes(backfilled),
  source,
})

export const entriesIn = (text: string) => takeApart(text).entries

/** The newest entries come first. One that the owner dated in their own way keeps its place. */
export function addEntries(text: string, added: NewEntry[]): string {
  const { head, entries, tail } = takeApart(text)
  const newLine = lineEnding(text)
  for (const { day, ...entry } of added) {
    const next = entries.findIndex(other => other.day && other.day <= day)
    const source = `---\n\n*${day}*\n\n${entry.isBackfilled ? `${backfilled}\n\n` : ""}${harmless(entry.text)}\n\n`
    entries.splice(next < 0 ? entries.length : next, 0, toEntry(source.replaceAll("\n", newLine)))
  }
  // The owner's last line may have no end.
  const parts = [head, ...entries.map(({ source }) => source)].filter(Boolean)
  return parts.map(part => (part.endsWith("\n") ? part : part + newLine)).join("") + tail
}

/** `kept` counts the entries that are left. */
export function removeEntries(text: string, isMeant: (entry: Entry) => boolean) {
  const { head, entries, tail } = takeApart(text)
  const kept = entries.filter(entry => !isMeant(entry))
  return {
    text: kept.length === entries.length ? text : [head, ...kept.map(({ source }) => source), tail].join(""),
    removed: entries.length - kept.length,
    kept: kept.filter(({ source }) => wordsOf(source)).length,
  }
}

/** Finds the entries that say word for word what another one says. */
export function isRepeated(): (entry: Entry) => boolean {
  const seen = new Set<string>()
  return ({ source }) => {
    const words = wordsOf(source)
    return words !== "" && (seen.has(words) || !seen.add(words))
  }
}

const wordsOf = (source: string) =>
  source
    .replace(/^\s*-{3,}/, "")
    .replace(/\s+/g, " ")
    .trim()

export const listOf = (notes: { text: string }[]) => notes.map(({ text }) => `- ${text}`).join("\n")

/** Neither a rule nor a comment may end the entry before its end. */
const harmless = (text: string) => text.replace(/^[ \t]*-{3,}[ \t]*$/gm, "").replaceAll("<!--", "<! --")
