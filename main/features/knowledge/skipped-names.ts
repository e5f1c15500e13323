/** Files of a small web server that some vaults contain. */
const webServerFiles = new Set(["server.js", "start-server.bat", "app.js"])

/** Whether a name belongs to neither a note nor a folder of notes. */
export const isSkipped = (name: string): boolean => name.startsWith(".") || webServerFiles.has(name)
