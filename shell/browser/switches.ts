/** What `app.commandLine` and its like have asked for; the browser gets it at its start. */
export const switches = new Map<string, string | undefined>()
