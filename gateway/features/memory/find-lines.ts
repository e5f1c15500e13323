import { setImmediate as letOthersWork } from "node:timers/promises"
import type { MemoryLine } from "./read-notes.ts"

const maxLines = 20

/** Lines that are split into words before other work can run. Years of notes would otherwise block every chat. */
const linesPerBatch = 5000

/** These languages write words without spaces, or attach endings to them, so their words are searched as substrings. */
const unspacedScripts =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

/** A single character of these scripts means nothing by itself, unlike a Chinese one. */
const particle = /^[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]$/u

/**
 * Returns the lines that share the most words with a query. Rare words count more (inverse document frequency). Equally
 * good lines keep their order.
 */
export async function findLines(query: string, lines: MemoryLine[]): Promise<MemoryLine[]> {
  const texts: { text: string; words: string[] }[] = []
  for (const line of lines) {
    const text = fold(line.text)
    texts.push({ text, words: wordsOf(text) })
    if (texts.length % linesPerBatch === 0) await letOthersWork()
  }
  const scores = new Array<number>(lines.length).fill(0)
  for (const term of termsOf(query)) {
    const holds = unspacedScripts.test(term)
      ? ({ text }: { text: string }) => text.includes(term)
      : ({ words }: { words: string[] }) => words.some(word => isSameWord(word, term))
    const found = texts.flatMap((text, index) => (holds(text) ? [index] : []))
    for (const index of found) scores[index]! += Math.log(1 + lines.length / found.length)
    await letOthersWork()
  }
  const best = scores.reduce((one, other) => Math.max(one, other), 0)
  return lines
    .map((line, index) => ({ line, score: scores[index]! }))
    .filter(({ score }) => score > 0 && score >= best / 2)
    .sort((one, other) => other.score - one.score)
    .slice(0, maxLines)
    .map(({ line }) => line)
}

function termsOf(query: string): Set<string> {
  const segmenter = new Intl.Segmenter(undefined, { granularity: "word" })
  const words = [...segmenter.segment(fold(query))].flatMap(({ segment }) => wordsOf(segment))
  const terms = words.flatMap(word => (unspacedScripts.test(word) ? [word, ...bigramsOf(word)] : [word]))
  return new Set(terms.filter(term => !particle.test(term)))
}

/**
 * Returns all pairs of neighbouring characters (bigrams): a line can contain a part of a longer word, or the word with
 * another ending.
 */
const bigramsOf = (word: string) => Array.from(word.slice(1), (letter, index) => word[index] + letter)

const wordsOf = (text: string) => text.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []

/** Converts a text to lower case, and removes accents. Other combining marks stay: in some scripts, they are vowels. */
const fold = (text: string) =>
  text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC")
    .toLowerCase()

/** Whether two words differ only in their endings, as far as one can tell from their beginnings. */
function isSameWord(one: string, other: string): boolean {
  if (one === other) return true
  let common = 0
  while (common < one.length && one[common] === other[common]) common++
  return common >= 3 && common >= 0.7 * Math.max(one.length, other.length)
}
