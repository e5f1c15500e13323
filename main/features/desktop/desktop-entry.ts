/**
 * Returns the entry by which Linux desktops know the application and start it again. `details` are additional lines.
 */
export function desktopEntry(launched: LaunchedProcess, ...details: string[]): string {
  const command = launchCommand(launched)
  // The desktop looks for the program before it reads "%%" as "%", so it doesn't find a path with "%". It does find a
  // shell, which then starts the program.
  const findableCommand = launched.execPath.includes("%")
    ? `sh -c ${quoteArgument('exec "$0" "$@"')} ${command}`
    : command
  return [
    "[Desktop Entry]",
    "Type=Application",
    "Version=1.0",
    "Name=Tessro",
    "Comment=Tessro - AI Assistant",
    `Exec=${entryText(findableCommand.replaceAll("%", "%%"))}`,
    "Terminal=false",
    "Categories=Utility;",
    ...details,
    "",
  ].join("\n")
}

/** Escapes a text for a desktop entry. */
export const entryText = (text: string) => text.replaceAll("\\", "\\\\")

export interface LaunchedProcess {
  isPackaged: boolean
  execPath: string
  /** The options of Node itself. */
  execArgv?: string[]
  /** As in `process.argv`: the first is the program itself. */
  argv: string[]
}

/** Returns the command that starts this very program again. */
export function launchCommand({ isPackaged, execPath, execArgv = [], argv }: LaunchedProcess): string {
  const args = isPackaged ? [] : [...execArgv, ...argv.slice(1)].filter(arg => arg !== "")
  return [execPath, ...args].map(quoteArgument).join(" ")
}

function quoteArgument(text: string): string {
  if (!text) return '""'
  const escaped = text.replace(/["\\`$]/g, "\\$&")
  return /[\s"'\\`$&;<>|*?#()~]/.test(text) ? `"${escaped}"` : escaped
}
