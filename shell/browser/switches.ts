/** The command line switches that the browser gets when it starts, from `app.commandLine` and the like. */
export const switches = new Map<string, string | undefined>()
