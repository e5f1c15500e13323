import { z } from "zod"
import { explainMismatch } from "./near-match.ts"
import { resolvePath } from "./paths.ts"
import { rejectPlaceholders } from "./placeholder-comments.ts"
import { runParts } from "./run-parts.ts"
import { seenFile } from "./seen-files.ts"
import { lineEnding, readEditableText, saveFile, versionOf } from "./text-file.ts"
import { changedFiles, defineTool } from "./tool.ts"

type Edit = { oldText: string; newText: string }

export const edit = defineTool({
  name: "edit",
  description:
    "Replaces passages of a text file, one after another, or none if one does not fit. Each `oldText` must occur " +
    "exactly once, to the letter and with its white space: take enough lines around the change.",
  input: z.object({
    path: z.string(),
    edits: z.array(z.object({ oldText: z.string(), newText: z.string() })).min(1),
  }),
  kind: "edit",
  title: input => input.path,
  paths: input => [input.path],
  writes: true,
  check({ path, edits }, { cwd }) {
    applyEdits(readEditableText(resolvePath(path, cwd)), edits)
    return undefined
  },
  async run({ path, edits }, { cwd, mayChange }) {
    const file = resolvePath(path, cwd)
    const before = versionOf(file)
    const text = readEditableText(file)
    const isAsRead = (target: string) => mayChange(target) && readEditableText(target) === text
    saveFile(file, applyEdits(text, edits), undefined, isAsRead)
    const passages = edits.length === 1 ? "1 passage" : `${edits.length} passages`
    return changedFiles(`Changed ${passages} of ${file}`, { modified: 1 }, { seen: seenFile(file, before) })
  },
})

export function applyEdits(text: string, edits: Edit[]): string {
  let current = text
  runParts(edits, ({ oldText, newText }, index) => {
    const name = edits.length === 1 ? "oldText" : `oldText of edit ${index + 1}`
    if (!oldText) throw new Error(`${name} is empty.`)
    const places = findAll(current, oldText)
    const [place] = places
    if (!place || places.length > 1) {
      const advice = place
        ? `Take more lines around the change. It begins in the lines ${lineNumbers(current, places)}.`
        : (explainMismatch(current, oldText) ??
          "Read the file again and copy the passage to the letter, with its white space.")
      throw new Error(`${name} occurs ${places.length} times, not once. ${advice}`)
    }
    rejectPlaceholders(oldText, newText)
    const replacement = newText.replace(/\r?\n/g, lineEnding(current))
    current = current.slice(0, place.start) + replacement + current.slice(place.end)
  })
  return current
}

const lineNumbers = (text: string, places: { start: number }[]) =>
  places
    .slice(0, 10)
    .map(({ start }) => text.slice(0, start).split("\n").length)
    .join(", ")

/** Finds all occurrences, overlapping ones included. A line feed in `part` also matches a Windows line ending. */
function findAll(text: string, part: string): { start: number; end: number }[] {
  const pattern = new RegExp(part.split(/\r?\n/).map(RegExp.escape).join("\\r?\\n"), "g")
  const places: { start: number; end: number }[] = []
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const end = match.index + match[0].length
    // A part that begins with a line feed matches at both characters of a Windows line ending.
    if (places.at(-1)?.end !== end) places.push({ start: match.index, end })
    pattern.lastIndex = match.index + 1
  }
  return places
}
