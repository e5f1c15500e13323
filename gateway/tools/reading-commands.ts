import { existsSync } from "node:fs"
import { delimiter, join } from "node:path"
import { parseCommand } from "./parse-command.ts"
import { commandShell } from "./process-groups.ts"

/** Whether a program only reads if it gets these arguments. */
type Rule = (args: string[]) => boolean

const any: Rule = () => true
/** For programs that write a file, or start another program, with some of their options. */
const options =
  (allowed: RegExp): Rule =>
  args =>
    args.every(arg => !arg.startsWith("-") || allowed.test(arg))
/** For programs where it also depends on the other arguments. Each stands after a line break. */
const inOrder =
  (allowed: RegExp): Rule =>
  args =>
    allowed.test(args.map(arg => `\n${arg}`).join(""))

/** `-rn`, `-k2,2` and `-t;`, but not `-o`, with which `sort` writes a file. */
const sortOption = /^-(t.?|[bcdfhiknruV\d,.]+)$/

/**
 * A replacement such as `s/<[^>]*>//g`, which takes the tags out of XML. What follows the last slash can also write a
 * file (`w`) or run a command (`e`). Which slash that is must be beyond doubt, so brackets with a slash and double
 * backslashes aren't accepted.
 */
const replacement = String.raw`s/([^\\/[\n]|\\[^\\\n]|\[\^?[^\]\\/[^\n][^\]\\/[\n]*\])+/([^\\/\n]|\\[^\\\n])*/[gI]*`
const printedLines = String.raw`\d+(,(\d+|\$))?p`
/** An argument of `sed` with several commands. */
const script = (command: string) => `\n${command}( *; *${command})*`
const sedArguments = new RegExp(
  `^(\n-n${script(printedLines)}|(\n-E)?(${script(replacement)}|(\n-e${script(replacement)})+))(\n[^-\n].*)*$`,
)

/** Programs that only read, whatever their arguments are. */
const readers = (
  "basename cat cd cmp comm cut df diff dirname du echo free grep head id ls md5sum nl nproc od paste ps pwd readlink " +
  "realpath seq sha256sum stat tail tr true uname uptime wc whoami"
).split(" ")

/** In BusyBox, any `+` ends what `find` runs. A file can be called so, hence no `*`. */
const runsReader = new RegExp(
  `\\n-exec\\n(${readers.join("|")})(\\n(?!-exec\\n)[^\\n*?[]*)*?\\n[;+](?=\\n|$)`,
  "g",
)
const findOptions = options(
  /^-(i?(name|path|regex)|type|size|empty|newer(mt)?|[am]?(time|min)|perm|user|(max|min)depth|xdev|not|[aoHL]|print[0f]?|ls|prune|quit|\d+\w?)$/,
)

const rules: Record<string, Rule> = {
  ...Object.fromEntries(readers.map(program => [program, any])),
  // Other programs can write files and run commands. Of `-F ~*`, the second file's name would be the program. GNU's
  // version connects to what is called `/inet/…`.
  awk: inOrder(/^(\n-F\n?[^\n*?[]{1,2})?\n *\{ *print( *(\$(\d+|NF)|"[^"\\\n]*"|,))* *\} *(\n[\w.].*)*$/),
  // Digits by themselves set the clock.
  date: inOrder(/^(\n(\+.*|-u|-I\w*|(-d\n|--date=)[\w .:,@/+-]+))*$/),
  file: options(/^-([bhikLs]+|-(brief|mime(-\w+)?))$/),
  find: args =>
    findOptions(
      args
        .map(arg => `\n${arg}`)
        .join("")
        .replace(runsReader, "")
        .split("\n"),
    ),
  jq: options(/^-[CMSacenrs]+$/),
  // It opens web addresses, as `pdftotext` does.
  pdfinfo: inOrder(/^\n(?!.*\/\/)[^-\n].*$/),
  // With a dash at the end, it prints the text. It also opens web addresses, and so would send what stands in them.
  pdftotext: inOrder(/^(\n-(layout|raw|nopgbrk|q|enc\nUTF-8|[fl]\n\d+))*\n(?!.*\/\/)[^-\n].*\n-$/),
  // Its long options can start a program. So does `-z`: `zstd`, which takes the name of a folder for an option, and
  // deletes any file.
  rg: options(/^-([^\Wz][^z]*|-(files|hidden|no-ignore))$/),
  // Models look after a command in the background with `sleep 60; tail a.log`, while the user is away.
  sleep: inOrder(/^\n[1-9]\d*$/),
  sed: inOrder(sedArguments),
  sort: options(sortOption),
  tree: options(/^-([adfhsDILP]+|-(dirsfirst|gitignore))$/),
  // It writes the second file that it is given.
  uniq: args => args.every(arg => sortOption.test(arg)),
  // Prints files of an archive, such as the text of a .docx, or lists them.
  unzip: inOrder(/^\n-[pl](\n[^-\n].*)+$/),
  // That of `zutils` starts any program with `--gz=`.
  zcat: options(/^-f$/),
  // What it reads becomes arguments.
  xargs: ([first = "", second = ""]) => readers.includes(first === "-0" ? second : first),
}

/** Whether a program, given with its arguments, only reads files and what is piped into it. */
export const isReader = ([program = "", ...args]: string[]) =>
  Object.hasOwn(rules, program) && rules[program]!(args)

/**
 * Whether a command only reads, as `ls a && grep -rn b src | head` does. It then runs without a question, since the
 * tools `read`, `list` and `search` read any file, too.
 */
export const onlyReads = (command: string) => parseCommand(command)?.flat().every(isReader) ?? false

const path = "/usr/bin:/bin:/run/current-system/sw/bin:/opt/homebrew/bin:/usr/local/bin"
const isInstalled = ([program = ""]: string[]) =>
  program === "cd" || path.split(delimiter).some(folder => existsSync(join(folder, program)))

/**
 * Whether a command only reads, and `readingShell` finds its programs. Some users have `pdftotext` only in a folder of
 * their own, such as conda's: it needs their environment, and a question.
 */
export const runsUnasked = (command: string) =>
  onlyReads(command) && parseCommand(command)!.flat().every(isInstalled)

/**
 * Seconds of computing, and kilobytes. Without them, a path with many `*` could fill the memory. A Mac can't limit
 * that. `sort` gets a gigabyte of memory, and no folder for more (TMPDIR): it would fill the disk, and leave that so
 * when its time is up.
 */
const limits = 'ulimit -t 120; ulimit -v 4000000 2>/dev/null; sort() { command sort -S1G "$@"; }; '

/**
 * Returns what runs a command that only reads. Since nobody is asked, it mustn't start somebody else's program from the
 * folder that it looks at: entries such as `./bin` in PATH, or an empty one in LD_LIBRARY_PATH, lead there, and the
 * user's shell files can add them. In NixOS, all programs are in the third folder of PATH. On a Mac, Homebrew puts
 * `pdftotext` into one of the last two.
 */
export function readingShell(): { shell: string; env: NodeJS.ProcessEnv; limits: string } {
  const { HOME, LANG, LC_ALL, LC_CTYPE, TZ } = process.env
  return {
    shell: commandShell(),
    env: { PATH: path, HOME, LANG, LC_ALL, LC_CTYPE, TZ, TMPDIR: "/dev/null" },
    limits,
  }
}
