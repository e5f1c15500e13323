import { buildPage } from "./build-page.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"

await runCommand(async () => {
  installBrowser()
  await buildPage()
})
await import("../main/index.ts")
