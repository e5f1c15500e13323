import { buildPage } from "./build-page.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"

await runCommand(() => {
  installBrowser()
  buildPage()
})
await import("../main/index.ts")
