/** What `app.commandLine` and its like have asked for; the browser gets it at its start. */
export const switches = new Map<string, string | undefined>()

let desktopEntry: string | undefined

/** The desktop shows the window under the name and icon of this entry. */
export function setDesktopEntry(name: string): void {
  desktopEntry = name
}

export const windowClass = (): string => desktopEntry?.replace(/\.desktop$/, "") ?? "tessro"
