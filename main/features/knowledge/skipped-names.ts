/** Files of a small web server that some vaults contain. */
const server = new Set(["server.js", "start-server.bat", "app.js"])

/** Whether a name belongs to neither a note nor a folder of notes. */
export const isSkipped = (name: string): boolean => name.startsWith(".") || server.has(name)
