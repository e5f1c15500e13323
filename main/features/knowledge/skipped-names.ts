/** A small web server that some vaults came with. */
const server = new Set(["server.js", "start-server.bat", "app.js"])

/** Neither notes nor folders of notes. */
export const isSkipped = (name: string): boolean => name.startsWith(".") || server.has(name)
