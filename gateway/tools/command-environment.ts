import { randomUUID } from "node:crypto"
import { rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, dirname, join } from "node:path"
import { pathToFileURL } from "node:url"
import { knownFeatures } from "../features/registry.ts"
import { terminalEnvironment } from "./terminal-environment.ts"
import type { ToolContext } from "./tool.ts"

/** Nobody could use an editor. `true` changes nothing, so git accepts the text as it is, and refuses an empty one. */
const editor = "true"
const editors = { GIT_EDITOR: editor, GIT_SEQUENCE_EDITOR: editor, VISUAL: editor, EDITOR: editor }

/**
 * Holds a LibreOffice profile for each command that starts `/usr/bin/soffice`. For `soffice`, the script `run-for-user`
 * creates one. A single process opens all documents of a profile: with the user's, a command that ends LibreOffice
 * would close their documents, and while a command converts a file, no document that they open would appear. The folder
 * isn't in the home folder, where LibreOffice as a Snap can't use hidden folders.
 */
const officeProfiles = join(tmpdir(), `brantlix-office-${randomUUID()}`)
process.once("exit", () => rmSync(officeProfiles, { recursive: true, force: true }))

/**
 * Until 2026, Playwright served the report of failed tests as a web page, and waited until somebody pressed Ctrl+C. Its
 * older versions only know this name of the variable.
 */
const testReport = { PW_TEST_HTML_REPORT_OPEN: "never" }

/** Variables that tell the gateway how to run, and would mislead a command, which can be another gateway. */
const ownVariables = [
  "BRANTLIX_GATEWAY_TOKEN",
  "BRANTLIX_OWN_VARIABLES",
  "BRANTLIX_SKIP_CHANNELS",
  "MIRROWIX_SKIP_CHANNELS",
  "BRANTLIX_NO_RESPAWN",
  "BRANTLIX_DISABLE_BONJOUR",
  "TESSRO_PID",
  "NODE_OPTIONS",
  "NODE_COMPILE_CACHE",
]

/**
 * Finds variables that the application may have set, such as the proxy from its settings. They take precedence over
 * those of the user's shell.
 */
const settingsVariables = /^(BRANTLIX_.+|UV_.+|(all|https?|no)_proxy)$/i

/** Returns the environment for a command: that of the user's terminal, and what features add. */
export async function commandEnvironment({ run, cwd }: ToolContext): Promise<NodeJS.ProcessEnv> {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !ownVariables.includes(name)))
  // Restores the user's own variables, which the application has replaced with keys, proxies and the like. Null stands
  // for one that the user hasn't set.
  const replaced: Record<string, string | null> = JSON.parse(process.env.BRANTLIX_OWN_VARIABLES ?? "{}")
  for (const [name, value] of Object.entries(replaced)) {
    if (value === null) delete env[name]
    else env[name] = value
  }
  // A release puts its own Node first on the PATH. For commands, the user's comes first.
  const [first, ...others] = env.PATH?.split(delimiter) ?? []
  if (first === dirname(process.execPath) && process.env.BRANTLIX_OWN_VARIABLES)
    env.PATH = [...others, first].join(delimiter)
  for (const [name, value] of Object.entries(await terminalEnvironment(env))) {
    if (name in replaced || !(settingsVariables.test(name) && env[name])) env[name] = value
  }
  const added = knownFeatures().map(({ environment }) => environment?.({ ...run, cwd }))
  const office = { UserInstallation: pathToFileURL(join(officeProfiles, randomUUID())).href }
  return Object.assign(env, editors, office, testReport, ...added)
}
