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

/** Programs that only read, whatever their arguments are. */
const readers = (
  "basename cat cd cmp comm cut df diff dirname du echo free grep head id jq ls md5sum nl nproc od paste ps pwd " +
  "readlink realpath seq sha256sum stat tail tr true uname uptime wc whoami"
).split(" ")

const findOption =
  "-(i?(name|path|regex)|type|size|empty|newer(mt)?|[am](time|min)|(max|min)depth|not|[aoL]|print[0f]?|ls|prune|quit)"
/** `-exec wc -l {} +`. In BusyBox, any `+` ends it. A file can be called so, hence no `*`. */
const runsReader = String.raw`-exec\n(${readers.join("|")})(\n[^\n;+*?[]*)*\n[;+]`

/** By program. Those that aren't `readers` can also write files, run other programs or connect to other machines. */
const rules: Record<string, Rule> = {
  ...Object.fromEntries(readers.map(program => [program, any])),
  // A script without `>`, `|`, `(` and `[` only prints. GNU's version connects to what is called `/inet/…`.
  awk: inOrder(/^(\n-F\n?(.|\\t))?\n\{ *print[\w $",.:;\\/-]*\}(\n(?!.*\/inet)[^-\n].*)*$/),
  // Digits by themselves set the clock.
  date: inOrder(/^(\n(-u|-I|(-d\n|--date=)[\w .:,@/+-]+))*(\n\+.*)?$/),
  file: options(/^-([bikL]+|-mime-type)$/),
  find: inOrder(new RegExp(`^(\n([^-\n].*|-\\d+[a-zA-Z]?|${findOption}|${runsReader}))*$`)),
  // It opens web addresses, as `pdftotext` does, and so would send what stands in them.
  pdfinfo: inOrder(/^\n(?!.*\/\/)[^-\n].*$/),
  // Prints the text only with a dash at the end.
  pdftotext: inOrder(/^(\n-(layout|raw|nopgbrk|q|[fl]\n\d+))*\n(?!.*\/\/)[^-\n].*\n-$/),
  // `-z` and some long options start programs.
  rg: options(/^-([a-yA-Z\d]+|-(files|hidden|no-ignore))$/),
  // Its commands `w`, `W` and `e` write files and run programs, so a script may not have these letters, except in
  // `<\/w:`, the end of a tag in a .docx. It can't begin with a slash: the shell may have put a file's name there.
  sed: inOrder(/^(\n-[nE]+)*(\n-e)?\n[\ds](<\\\/w:|[^eWw\n])*(\n[^-\n].*)*$/),
  // Models look after a command in the background with `sleep 60; tail a.log`, while the user is away.
  sleep: inOrder(/^\n[1-9]\d*$/),
  // `-o` writes a file.
  sort: options(/^-(t.?|[bcdfhiknruV\d,.]+)$/),
  tree: options(/^-([adfhsDILP]+|-(dirsfirst|gitignore))$/),
  // It writes the second file that it is given.
  uniq: inOrder(/^(\n-[cdiu]+)*$/),
  // Prints files of an archive, such as the text of a .docx, or lists them.
  unzip: inOrder(/^\n-[pl](\n[^-\n].*)+$/),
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
  parseCommand(command)
    ?.flat()
    .every(program => isReader(program) && isInstalled(program)) ?? false

/**
 * No core dumps: `jq` can be made to crash, and would write its memory into the folder. Then seconds of computing, and
 * kilobytes. Without them, a path with many `*` could fill the memory. A Mac can't limit that. `sort` gets a gigabyte
 * of memory, and no folder for more (TMPDIR): it would fill the disk, and leave that so when its time is up.
 */
const limits =
  'ulimit -c 0; ulimit -t 120; ulimit -v 4000000 2>/dev/null; sort() { command sort -S1G "$@"; }; '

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
