import { createServer } from "vite"
import { inProject } from "./project.ts"

/** The page with a fake bridge, in the ordinary browser: pages can be built without the shell. */
const server = await createServer({
  configFile: inProject("renderer/vite.config.ts"),
  server: { open: true },
})
await server.listen()
server.printUrls()
