import { enableCompileCache } from "node:module"
import { buildPage } from "./build-page.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"
import { inProject } from "./project.ts"

// The desktop's menu starts this file itself, without the environment that `run.mjs` adds. The gateway inherits the
// variable: without the cache, one could type 0.2 s later.
process.env.NODE_COMPILE_CACHE ??= inProject("build/compile-cache")
enableCompileCache()

await runCommand(async () => {
  installBrowser()
  await buildPage()
})
await import("../main/index.ts")
