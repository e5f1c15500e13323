import { anyOption, parseCommand } from "../../tools/parse-command.ts"
import { isReader } from "../../tools/reading-commands.ts"

/**
 * Returns those of a program's arguments that belong to the permission: it then covers any others after them. Returns
 * undefined if only the exact text can be allowed.
 */
type Rule = (args: string[]) => string[] | undefined

const any: Rule = () => []
const only =
  (allowed: RegExp): Rule =>
  args =>
    args.every(arg => allowed.test(arg)) ? [] : undefined

/** For programs that write any file, or start any other program, with some of their options. */
const without =
  (unsafe: RegExp): Rule =>
  args =>
    args.some(arg => arg.startsWith(anyOption) || unsafe.test(arg)) ? undefined : []

const git = without(/^--outp/)
const cargo = without(/^(-\w*C|--(config|\w+-(dir|path))(=|$))/)
const go = without(/^--?(C|o|\w*flags|debug-\w+|modfile|pkgdir|vettool|(tool)?exec)(=|$)/)
/** The option names a file to use instead of `.yarnrc`, and that file can make yarn start any program. */
const yarn = without(/^--use-yarnrc/)

/** The permission covers only the same targets. Variables, such as SHELL, and other options can run anything else. */
const make: Rule = args => {
  const isJobCount = (arg: string, index: number) => args[index - 1] === "-j" && /^\d+$/.test(arg)
  const targets = args.filter((arg, index) => !/^-[Bks]*(j\d*)?$/.test(arg) && !isJobCount(arg, index))
  return targets.every(target => /^\w[\w.-]*$/.test(target)) ? targets : undefined
}

/** All other options can name files that pytest writes, or code that it runs. */
const pytest = only(/^(-[qsvx]+|--(lf|ff|tb=\w+|maxfail=\d+)|-k|(?!.*\.\.)\w[\w./: -]*)$/)

/** Allows building and testing. Tasks such as `publish`, and options that name files or properties, are asked about. */
const gradle = only(
  /^(((?!-)[\w:-]*:)?(build|check|clean|(assemble|compile|lint|test)\w*|\w+Test)|[\w*]*[.*][\w.*]*|-[diqswx]|--(tests|info|stacktrace|offline|rerun-tasks|no-daemon|continue))$/,
)
const maven = only(/^(clean|compile|test|package|verify|install|-[BUXeoq]|-D(skipTests|test=[\w.,*#-]+))$/)

/**
 * Options before "--" belong to the package manager: with one of them, it may run another script, or the same one in
 * another way.
 */
const withOwnOptions: Rule = args => {
  const end = args.indexOf("--")
  const own = end < 0 ? args : args.slice(0, end)
  if (!own.some(arg => arg.startsWith("-"))) return []
  // The user sees them without quotes: `-t "a, git push"` would look like two commands.
  return own.some(arg => arg.startsWith(anyOption) || /\s/.test(arg)) ? undefined : own
}

/**
 * For `npm run build`, where the permission covers one script. npm invents `env` and `restart` if a package has none:
 * they take what follows as a program, or as npm's options.
 */
const script =
  (rule: Rule): Rule =>
  ([name = "", ...args]) => {
    const others = /^(?!(env|restart)$)\w[\w:./@-]*$/.test(name) ? rule(args) : undefined
    return others && [name, ...others]
  }

/** Package managers run their scripts in a shell, and older ones would also run what stands in `npm test '$(rm a)'`. */
const shellSyntax = /[;&|<>$`()]/
/**
 * Finds arguments that can lead out of the folder, such as `~/a`, `--outDir=../a`, `-o/a` and `{/,x}a`, but not
 * `./...`. `npm run build -- --outDir ~/Documents --emptyOutDir` deletes all documents.
 */
const otherPlace = /(^(-\w)?|[=:,])[/~]|(?<!\.)\.\.(?!\.)|\{/

const pythonTests = ["-m pytest", "-m unittest", "manage.py test", "runtests.py"].flatMap(test => [
  `python ${test}`,
  `python3 ${test}`,
])
/** Most Python projects have their tools in a virtual environment, which can be anywhere. */
const virtualEnvironment = /^[\w./-]+\/bin\/(?=(pytest|python3?)$)/

/** The commands that can be allowed for a chat. */
const rules: Record<string, Rule> = {
  "git status": any,
  "git diff": git,
  "git log": git,
  "git show": git,
  "git blame": git,
  "git add": any,
  "git commit": any,
  // Where a program is depends on the user's PATH, which commands that only read don't get.
  which: any,
  "npm test": withOwnOptions,
  "npm run": script(withOwnOptions),
  "pnpm test": withOwnOptions,
  // Up to version 6, pnpm takes options after the script's name for its own.
  "pnpm run": script(withOwnOptions),
  "yarn test": yarn,
  "yarn run": script(yarn),
  "cargo build": cargo,
  "cargo test": cargo,
  "go build": go,
  "go test": go,
  make,
  gradle,
  "./gradlew": gradle,
  mvn: maven,
  "./mvnw": maven,
  ...Object.fromEntries(
    ["", "uv run "].flatMap(place => ["pytest", ...pythonTests].map(name => [place + name, pytest])),
  ),
  // Runs a file of the project, as the tests do.
  "source .venv/bin/activate": any,
  "source venv/bin/activate": any,
}

/**
 * Returns the parts of a command that can be allowed with any arguments after them: `git add a && git commit` has two.
 * Its other parts may only read, like `tail` in `npm test | tail -20`. Returns [] if only the exact text can be
 * allowed. `folder` is where the command runs.
 */
export function commandPrefixes(text: string, folder: string): string[] {
  const pipes = parseCommand(text) ?? []
  // What follows a `cd` runs in a folder that wasn't allowed.
  if (pipes.flat().some(([program]) => program === "cd")) return []
  const prefixes = pipes
    .filter(pipe => !pipe.every(isReader))
    // Nothing may be piped into a program: `echo y | npm run reset` would answer what the script asks the user.
    .map(([program = [], ...others]) => (others.every(isReader) ? prefixOf(program, folder) : undefined))
  return prefixes.every(prefix => prefix !== undefined) ? [...new Set(prefixes)] : []
}

function prefixOf(command: string[], folder: string): string | undefined {
  const [program = "", ...others] = command
  const words = [program.replace(virtualEnvironment, ""), ...others]
  const startsWith = (name: string) => name.split(" ").every((word, index) => word === words[index])
  const [name, rule] = Object.entries(rules).find(([name]) => startsWith(name)) ?? []
  if (!name) return undefined
  const length = name.split(" ").length
  const args = command.slice(length)
  if (/^(p?npm|yarn)/.test(name) && args.some(arg => shellSyntax.test(arg))) return undefined
  const leadsOut = (arg: string) => otherPlace.test(arg.replace(`${folder}/`, ""))
  if (!/^(git|which)/.test(name) && args.some(leadsOut)) return undefined
  const covered = rule!(args)
  return covered && [...command.slice(0, length), ...covered].join(" ")
}
