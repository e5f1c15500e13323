import { createServer } from "vite"
import { inProject } from "./project.ts"

/** Opens the page in the default browser, with a fake bridge, so that it can be developed without the shell. */
const server = await createServer({
  configFile: inProject("renderer/vite.config.ts"),
  server: { open: true },
})
await server.listen()
server.printUrls()
