import { spawn } from "node:child_process"
import { mkdirSync, readFileSync } from "node:fs"
import { isAbsolute, join } from "node:path"
import { app } from "#shell"
import { writeFileAtomicSync } from "../../core/files/write-file-atomic.ts"
import { desktopEntry, entryText } from "./desktop-entry.ts"

/**
 * Adds Tessro to the desktop's menu, and gives its windows their name and icon. Some desktops look for an entry whose
 * file is named after the window's class, others for one that contains the class.
 */
export function writeMenuEntry(env = process.env): void {
  const data = env.XDG_DATA_HOME ?? ""
  const folder = join(isAbsolute(data) ? data : join(app.getPath("home"), ".local/share"), "applications")
  const { isPackaged } = app
  const execPath = app.getPath("exe")
  const { execArgv, argv } = process
  const [first, later] = app.getWindowClasses()
  const details = [
    // If this copy of Tessro is deleted, the entry disappears from the menu.
    `TryExec=${entryText(execPath)}`,
    `Icon=${entryText(join(app.getResourcesPath(), "resources/icons/icon.png"))}`,
    `StartupWMClass=${later}`,
  ]
  const entry = desktopEntry({ isPackaged, execPath, execArgv, argv }, ...details)
  try {
    mkdirSync(folder, { recursive: true })
    write(join(folder, `${first}.desktop`), entry)
    write(join(folder, `${later}.desktop`), `${entry}NoDisplay=true\n`)
  } catch (error) {
    console.warn("Tessro has no entry in the desktop's menu:", error)
  }
  if (env.KDE_SESSION_VERSION) writeTaskBarRules([first, later], `${first}.desktop`, env)
}

/**
 * KDE's task bar prefers an entry for the program that shows the window, and Debian's Chromium has one. Only a rule in
 * the user's settings takes precedence over that.
 */
function writeTaskBarRules(windowClasses: string[], entry: string, env: NodeJS.ProcessEnv): void {
  const place = ["--file", "taskmanagerrulesrc", "--group", "Mapping"]
  for (const name of windowClasses)
    spawn(`kwriteconfig${env.KDE_SESSION_VERSION}`, [...place, "--key", name, `applications:${entry}`], {
      env,
      stdio: "ignore",
    }).on("error", error => console.warn("KDE's task bar may show the browser's icon:", error))
}

/** Leaves an unchanged file alone, since the desktop reloads its whole menu after each change. */
function write(path: string, text: string): void {
  if (read(path) !== text) writeFileAtomicSync(path, text)
}

function read(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8")
  } catch {
    return undefined
  }
}
