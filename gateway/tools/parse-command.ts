import { createRequire } from "node:module"
import type { SyntaxNode, Word, WordPart } from "unbash"

const require = createRequire(import.meta.url)

/** Loaded with the first command, since it takes a moment. */
const parse = (text: string) => (require("unbash") as typeof import("unbash")).parse(text)

/**
 * Stands before a word that can become any option, or another script for `sed`: `*` is also replaced with the name of a file
 * called `-delete`.
 */
export const anyOption = "-*"

/** Characters. The parser takes many seconds for long lines of brackets, and all chats wait for it. */
const maxLength = 4000

/**
 * Returns the programs that a command line starts, each with its arguments, in one list for each pipe. Returns undefined if
 * it does anything else, such as writing a file, or if what it does depends on variables, on other commands or on the shell.
 */
export function parseCommand(text: string): string[][][] | undefined {
  if (process.platform === "win32" || /[\p{Cc}\u2028\u2029]/u.test(text)) return undefined
  if (text.length > maxLength || (/\P{ASCII}/u.test(text) && hasOldEncoding())) return undefined
  const { commands, errors } = parse(text)
  const pipes = commands.flatMap(separate).map(node => partsOfPipe(node).map(part => wordsOf(part, text)))
  return !errors && pipes.every(pipe => pipe.every(words => words !== undefined)) ? pipes : undefined
}

/**
 * Whether the shell doesn't read its commands as UTF-8. With a Chinese locale such as GB18030, it takes the backslash in
 * `あ\;` for half of a letter, and runs what follows.
 */
function hasOldEncoding(): boolean {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  return /^(?!C$|POSIX$|.*utf-?8)./i.test(LC_ALL || LC_CTYPE || LANG || "")
}

/** Returns what `;`, `&&` and `||` join. */
function separate(node: SyntaxNode): SyntaxNode[] {
  if (node.type === "Statement" && !node.background) return separate(node.command)
  return node.type === "AndOr" ? node.commands.flatMap(separate) : [node]
}

const partsOfPipe = (node: SyntaxNode): readonly SyntaxNode[] =>
  node.type === "Pipeline" && !node.prefixes.length && !node.operators.includes("|&") ? node.commands : [node]

function wordsOf(node: SyntaxNode, text: string): string[] | undefined {
  if (node.type !== "Command" || !node.name || node.prefix.length) return undefined
  const parts = [node.name, ...node.suffix]
  // The parser skips a parenthesis that is never closed.
  if (parts.some(({ pos }, index) => text.slice(parts[index - 1]?.end ?? pos, pos).trim())) return undefined
  const words = parts
    .filter(({ pos, end }) => !["2>&1", "2>/dev/null"].includes(text.slice(pos, end)))
    .map(part => (part.type === "Word" ? plainText(part) : undefined))
  return words.every(word => word !== undefined) ? words : undefined
}

/** Returns a word as the program gets it, or undefined if that isn't certain. */
function plainText({ text, value, parts }: Word): string | undefined {
  const quotes = parts?.filter(({ type }) => !unquotedTypes.includes(type)) ?? []
  const unquoted = parts ? parts.filter(part => !quotes.includes(part)).map(part => part.text) : [text]
  const unescaped = unquoted.join("").replace(/\\./g, "")
  if (!quotes.every(isPlainQuote) || /[\\"'`$()]/.test(unescaped)) return undefined
  const mayBecomeOther = value.startsWith("s/")
    ? /[^\w./-]/.test(unescaped)
    : /^[-*?[{]/.test(value) && /[*?[{]/.test(unescaped)
  return mayBecomeOther ? anyOption + value : value
}

const unquotedTypes = ["Literal", "Glob", "BraceExpansion"]

const isPlainQuote = (part: WordPart) =>
  part.type === "SingleQuoted" ||
  (part.type === "DoubleQuoted" && part.parts.every(({ type }) => type === "Literal"))
