import { knownFeatures } from "../features/known.ts"
import type { ToolContext } from "./tool.ts"

/** Nobody could use an editor: with this one git takes the text as it is, and refuses an empty one. */
const editor = "true"
const editors = { GIT_EDITOR: editor, GIT_SEQUENCE_EDITOR: editor, VISUAL: editor, EDITOR: editor }

/** Tools that a command calls may need the user's keys, but nothing that only concerns this program. */
export function commandEnvironment({ run, cwd }: ToolContext): NodeJS.ProcessEnv {
  const {
    BRANTLIX_GATEWAY_TOKEN,
    NODE_OPTIONS,
    NODE_COMPILE_CACHE,
    BRANTLIX_OWN_VARIABLES = "{}",
    ...rest
  } = process.env
  // The application has put the keys of its accounts in the place of what the user has set, or of nothing.
  for (const [name, value] of Object.entries<string | null>(JSON.parse(BRANTLIX_OWN_VARIABLES))) {
    if (value === null) delete rest[name]
    else rest[name] = value
  }
  const added = knownFeatures().map(({ environment }) => environment?.({ ...run, cwd }))
  return Object.assign(rest, editors, ...added)
}
