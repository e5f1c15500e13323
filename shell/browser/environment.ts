import { spawnSync } from "node:child_process"

/**
 * Returns the environment for a browser whose page is dark: what it draws before the page is there has the colour of
 * the desktop's theme.
 */
export function darkEnvironment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { GTK_THEME: "Adwaita:dark", ...env }
}

/**
 * Returns an environment with a locale in UTF-8. The browser reads file names in the locale's encoding: without UTF-8,
 * nobody could drop or pick "ä.txt", and in the home folder of "jürgen" it has no storage. Its language follows `LANG`,
 * which therefore takes over the value of `LC_ALL`.
 */
export function utf8Environment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { LC_ALL, ...rest } = env
  const LANG = LC_ALL || env.LANG
  if (isLocaleMissing(env)) return { ...rest, LANG, LC_ALL: "C.UTF-8" }
  if (/utf-?8/i.test(LC_ALL || env.LC_CTYPE || env.LANG || "")) return env
  return { ...rest, LANG, LC_CTYPE: "C.UTF-8" }
}

/**
 * Whether the locale isn't installed, as after a login by SSH. The system then ignores all of these variables.
 */
const isLocaleMissing = (env: NodeJS.ProcessEnv) => Boolean(spawnSync("locale", { env }).stderr?.length)
