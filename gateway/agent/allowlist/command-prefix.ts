type Rule = {
  /** Options with which the program writes any file, or starts any other program. */
  unsafeOptions?: RegExp
  /**
   * Set if options before " -- " belong to the package manager: with one of them, it may run another script, or the
   * same one in another way.
   */
  hasOwnOptions?: boolean
}

const cargo = { unsafeOptions: / (-\w*C|--(config|\w+-(dir|path))(=| |$))/ }
const go = { unsafeOptions: / --?(C|o|\w*flags|debug-\w+|modfile|pkgdir|vettool|(tool)?exec)(=| |$)/ }
/** The option names a file to use instead of `.yarnrc`, and that file can make yarn start any program. */
const yarn = { unsafeOptions: / --use-yarnrc/ }

const git = { unsafeOptions: /--outp/ }

/** Programs with the subcommands that can be allowed with any arguments. */
const subcommands: Record<string, Rule> = {
  "git status": {},
  "git diff": git,
  "git log": git,
  "git show": git,
  "git blame": git,
  "git add": {},
  "git commit": {},
  "npm test": { hasOwnOptions: true },
  "npm run": { hasOwnOptions: true },
  "pnpm test": { hasOwnOptions: true },
  "pnpm run": {},
  "yarn test": yarn,
  "yarn run": yarn,
  "cargo build": cargo,
  "cargo test": cargo,
  "go build": go,
  "go test": go,
}

/** npm invents these two scripts if a package has none. They take what follows as a program, or as npm's options. */
const inventedScripts = /^(env|restart)$/

/** Finds `pytest -q tests/a.py`. Other options name files that pytest writes, or code that it runs. */
const pytest =
  /^((?:python3? -m )?pytest)( -[qsvx]+| --(lf|ff|tb=\w+|maxfail=\d+)| -k \w+| (?!\S*\.\.)\w[\w./:-]*)*$/

/** Finds `pdftotext -layout "a paper.pdf" -`, which only prints a text. Without the dash, it would write a file. */
const pdftotext =
  /^pdftotext( -(layout|raw|nopgbrk|q|enc UTF-8|[fl] \d+))* (([\p{L}\p{M}\p{N}_./~-]|\\ )+|"[^"$`\\]+"|'[^']+') -$/u

/**
 * Finds the end of `npm test 2>&1 | tail -20`, which only truncates the output. Models add it to most commands. After a
 * backslash, its first characters are part of a file's name.
 */
const truncation =
  /(?<!\\)( 2>(&1|\/dev\/null))?( \| ((head|tail)( -[nc] ?[+-]?\d+| -\d+)?|sed -n (\d+,\d+p|'\d+,\d+p'|"\d+,\d+p")))?$/

/**
 * Removes what only truncates the output. Below other lines it can be more: `EOF | tail` doesn't end a here-document,
 * so a shell that reads one would also run `EOF`.
 */
export const withoutTruncation = (command: string) =>
  command.includes("\n") ? command : command.replace(truncation, "")

/**
 * Finds `| grep -iE "one|two"` and `| wc -l`, which only read the output. Their quotes are in pairs, so a quote that
 * began before is still open at the end: the shell then runs nothing.
 */
const outputReader =
  /(?<!\\)( 2>(&1|\/dev\/null))? \| (wc( -\w)?|grep( -\w+( \d+)?)* (\w+|"[\w .,:|-]+"|'[\w .,:|-]+'))$/

/** Characters with which a shell does more than start one program with its arguments. */
const shellSyntax = /[;&|<>$`()\p{Cc}\u2028\u2029]/u

/**
 * Whether a command may contain an option once the shell has expanded it: quotes, braces, file names and escape codes
 * can form one.
 */
function mayContain(option: RegExp, command: string): boolean {
  const words = command.replace(/["'\\]/g, "")
  return option.test(words) || /(^| )(-[^ ]*)?[*?[{]/.test(words) || /\\[\dxu]/i.test(command)
}

/**
 * Returns the part of a command that can be allowed with any arguments after it, or undefined if only the exact text
 * can be allowed.
 */
export function commandPrefix(fullCommand: string): string | undefined {
  const command = withoutTruncation(fullCommand).replace(outputReader, "")
  if (pdftotext.test(command)) return "pdftotext"
  if (shellSyntax.test(command)) return undefined
  const [, tests] = pytest.exec(command) ?? []
  if (tests) return tests
  const [program = "", subcommand = "", script = ""] = command.trim().split(/ +/)
  const name = `${program} ${subcommand}`
  const rule = Object.hasOwn(subcommands, name) ? subcommands[name]! : undefined
  if (!rule || (rule.unsafeOptions && mayContain(rule.unsafeOptions, command))) return undefined
  if (subcommand === "run" && (inventedScripts.test(script) || !/^\w[\w:./@-]*$/.test(script)))
    return undefined
  // After a quote, the dashes can be part of an argument.
  const ownPart = /^([^"'\\]*?) --( |$)/.exec(command)?.[1] ?? command
  if (rule.hasOwnOptions && mayContain(/ -/, ownPart)) return ownPart.trim()
  return subcommand === "run" ? `${name} ${script}` : name
}
