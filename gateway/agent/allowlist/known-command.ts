type Rule = {
  /** With such an option it writes any file or starts any program. */
  unless?: RegExp
  /** Those before " -- " are its own: with one of them it runs another script, or the same one in another way. */
  hasOwnOptions?: boolean
}

const cargo = { unless: / (-\w*C|--(config|\w+-(dir|path))(=| |$))/ }
const go = { unless: / --?(C|o|\w*flags|debug-\w+|modfile|pkgdir|vettool|(tool)?exec)(=| |$)/ }
/** It can name a file in the place of the `.yarnrc`, which starts any program. */
const yarn = { unless: / --use-yarnrc/ }

const git = { unless: /--outp/ }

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

/** npm makes up these two where a package has none. They take what stands behind them for a program, or for options. */
const ownScripts = /^(env|restart)$/

/** Other options name files that it writes, or code that it runs. */
const pytest =
  /^((?:python3? -m )?pytest)( -[qsvx]+| --(lf|ff|tb=\w+|maxfail=\d+)| -k \w+| (?!\S*\.\.)\w[\w./:-]*)*$/

/** Leaves out a part of the output, and does nothing else. Models write it behind most commands. */
const shortening = /( 2>&1)?( \| (head|tail)( -n ?-?\d+| -\d+)?)?$/

/** Whatever lets a shell do more than start one program with its arguments. */
const shellSyntax = /[;&|<>$`()\p{Cc}\u2028\u2029]/u

/** The shell can put an option together from quotes, braces, file names and codes. */
function mayHave(option: RegExp, command: string): boolean {
  const words = command.replace(/["'\\]/g, "")
  return option.test(words) || /(^| )(-[^ ]*)?[*?[{]/.test(words) || /\\[\dxu]/i.test(command)
}

/** The part of a command that can be allowed with anything behind it; nothing when only the very same text can be. */
export function knownCommand(asked: string): string | undefined {
  const command = asked.replace(shortening, "")
  if (shellSyntax.test(command)) return undefined
  const [, tests] = pytest.exec(command) ?? []
  if (tests) return tests
  const [program = "", subcommand = "", script = ""] = command.trim().split(/ +/)
  const name = `${program} ${subcommand}`
  const rule = Object.hasOwn(subcommands, name) ? subcommands[name]! : undefined
  if (!rule || (rule.unless && mayHave(rule.unless, command))) return undefined
  if (subcommand === "run" && (ownScripts.test(script) || !/^\w[\w:./@-]*$/.test(script))) return undefined
  // Behind a quote the dashes may be a part of a word.
  const ownPart = /^([^"'\\]*?) --( |$)/.exec(command)?.[1] ?? command
  if (rule.hasOwnOptions && mayHave(/ -/, ownPart)) return ownPart.trim()
  return subcommand === "run" ? `${name} ${script}` : name
}
