/** Stands before a word that can become any option: `*` is also replaced with the name of a file called `-delete`. */
export const anyOption = "-*"

/**
 * Finds the parts of a command: what stands between words, comments, redirections that write no file, and words. The
 * rest belongs to none, such as `$`, `(` and `<`. With a parser for all of bash's language, a command of 240 characters
 * took all memory, and ended the gateway.
 */
const tokens =
  /[ \n;]|&&|\|\|?|#.*|(?<![^ \n;&|])[12]?>(&[12]| ?\/dev\/null)(?![^ \n;&|])|('[^'\n]*'|"([^"\\$`\n]|\\.|\$\?)*"|\\.|\$\?|[^\s;&|<>()$`'"\\])+/g
/** What the shell takes as it is. */
const quotes = /'([^']*)'|"((?:[^"\\]|\\.)*)"|\\(.)/g

/**
 * Returns the programs that a command starts, each with its arguments, in one list for each pipe. Returns undefined if
 * it does anything else, such as writing a file, or if what it does depends on variables or on other commands. A
 * keyword such as `if` counts as a program, and so does an assignment.
 */
export function parseCommand(text: string): string[][][] | undefined {
  if (process.platform === "win32" || /[^\P{Cc}\n]|[\u2028\u2029]/u.test(text)) return undefined
  if (/\P{ASCII}/u.test(text) && hasOldEncoding()) return undefined
  const parts = text.match(tokens) ?? []
  if (parts.join("") !== text || parts.some(isReplaced)) return undefined
  const pipes: string[][][] = [[[]]]
  for (const part of parts) {
    if (["\n", ";", "&&", "||"].includes(part)) pipes.push([[]])
    else if (part === "|") pipes.at(-1)!.push([])
    else if (!/^([ #]|[12]?>)/.test(part)) pipes.at(-1)!.at(-1)!.push(plainText(part))
  }
  return pipes.filter(pipe => pipe.flat().length)
}

/**
 * Whether the shell doesn't read its commands as UTF-8. With a Chinese locale such as GB18030, it takes the backslash
 * in `あ\;` for half of a letter, and runs what follows.
 */
function hasOldEncoding(): boolean {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  return /^(?!C$|POSIX$|.*utf-?8)./i.test(LC_ALL || LC_CTYPE || LANG || "")
}

const withoutQuotes = (word: string) => word.replace(quotes, "")

/**
 * Whether bash replaces a word: `{a,b}` and `{1..9}` with several, and a few in a row fill the memory, `~+` with the
 * current folder. If the path of that is very long, bash may know only the last name, such as `-delete`.
 */
const isReplaced = (word: string) => /\{[^{]*(,|\.\.)|^~[-+\d]/.test(withoutQuotes(word))

/**
 * Returns a word as the program gets it. `a*`, which the shell replaces with the names of files, becomes `./a*`: no
 * rule then takes it for a script, or for a task to run.
 */
function plainText(word: string): string {
  const value = word.replace(
    quotes,
    (_, single, double, escaped) => single ?? double?.replace(/\\([\\"$`])/g, "$1") ?? escaped,
  )
  if (!/[*?[]/.test(withoutQuotes(word)) || /^[/~]/.test(value)) return value
  return /^[-*?[]/.test(value) ? anyOption + value : `./${value}`
}
