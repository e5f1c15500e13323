/** How Linux desktops know the application; `details` are lines of their own. */
export function desktopEntry(command: string, ...details: string[]): string {
  return [
    "[Desktop Entry]",
    "Type=Application",
    "Version=1.0",
    "Name=Tessro",
    "Comment=Tessro - AI Assistant",
    `Exec=${command}`,
    "Terminal=false",
    "Categories=Utility;",
    ...details,
    "",
  ].join("\n")
}

export interface LaunchedProcess {
  isPackaged: boolean
  execPath: string
  /** The options of Node itself. */
  execArgv?: string[]
  /** As in `process.argv`: the first is the program itself. */
  argv: string[]
}

/** How to start this very program again. */
export function launchCommand({ isPackaged, execPath, execArgv = [], argv }: LaunchedProcess): string {
  const args = isPackaged ? [] : [...execArgv, ...argv.slice(1)].filter(arg => arg !== "")
  return [execPath, ...args].map(quoteArgument).join(" ")
}

function quoteArgument(text: string): string {
  if (!text) return '""'
  const escaped = text.replace(/["\\`$]/g, "\\$&")
  return /[\s"'\\`$]/.test(text) ? `"${escaped}"` : escaped
}
