import { win32 } from "node:path"

export const helperTimeoutMs = 5000
export const maxHelperOutputBytes = 1024 * 1024

/**
 * Returns the environment for a helper: a fixed `PATH`, and only those of the application's variables that it needs.
 */
export function buildHelperEnvironment(platform: string, env = process.env): NodeJS.ProcessEnv {
  const pickVariables = (...names: string[]) =>
    Object.fromEntries(names.flatMap(name => (env[name] === undefined ? [] : [[name, env[name]]])))
  if (platform !== "win32") {
    return {
      PATH: "/usr/bin:/bin:/usr/sbin:/sbin",
      ...pickVariables("HOME", "TMPDIR", "USER", "LOGNAME", "LANG", "LC_ALL"),
    }
  }
  const root = env.SystemRoot || env.WINDIR || "C:\\Windows"
  const system = win32.join(root, "System32")
  return {
    SystemRoot: root,
    WINDIR: root,
    PATH: [win32.join(system, "WindowsPowerShell", "v1.0"), system, root].join(";"),
    PATHEXT: ".COM;.EXE;.BAT;.CMD",
    ...pickVariables("TEMP", "TMP", "USERPROFILE", "APPDATA", "LOCALAPPDATA"),
  }
}

export const runOptions = (platform: string) => ({
  encoding: "utf8" as const,
  env: buildHelperEnvironment(platform),
  windowsHide: true,
  timeout: helperTimeoutMs,
  maxBuffer: maxHelperOutputBytes,
})
