/** What the browser draws before its page is there takes its colour from the desktop's theme. */
export function darkEnvironment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { GTK_THEME: "Adwaita:dark", ...env }
}

/** The browser reads file names in the locale's encoding: without UTF-8, nobody could drop or pick "ä.txt". */
export function utf8Environment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { LC_ALL, ...rest } = env
  if (/utf-?8/i.test(LC_ALL || env.LC_CTYPE || env.LANG || "")) return env
  return { ...rest, LANG: LC_ALL || env.LANG, LC_CTYPE: "C.UTF-8" }
}
