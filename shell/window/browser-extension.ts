import { join } from "node:path"
import type { Connection } from "../browser/connect.ts"

/** A small extension of the browser, for what that allows only extensions to do. */
const extensionFolder = join(import.meta.dirname, "browser-extension")

/** By the connection to the browser. */
const extensionIds = new WeakMap<Connection, Promise<string>>()

/** Returns the extension's id. Loads it only once for each browser: a second time, it would lose its open pages. */
function extensionId(connection: Connection): Promise<string> {
  const known = extensionIds.get(connection)
  if (known) return known
  const loading = connection.send("Extensions.loadUnpacked", { path: extensionFolder }).then(({ id }) => id)
  extensionIds.set(connection, loading)
  loading.catch(() => extensionIds.delete(connection))
  return loading
}

interface BrowserExtensionPage {
  run(expression: string): Promise<void>
  close(): void
}

/** Opens a hidden page of the extension. */
export async function openBrowserExtensionPage(connection: Connection): Promise<BrowserExtensionPage> {
  const id = await extensionId(connection)
  const { targetId } = await connection.send("Target.createTarget", {
    url: "about:blank",
    background: true,
    hidden: true,
  })
  const session = await connection.createSession({ targetId } as never)
  // Resolves only when the page is there. Before that, it has none of an extension's rights.
  await session.send("Page.navigate", { url: `chrome-extension://${id}/blank.html` })
  return {
    async run(expression) {
      const { exceptionDetails } = await session.send("Runtime.evaluate", { expression, awaitPromise: true })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    },
    close: () => void connection.send("Target.closeTarget", { targetId }).catch(() => {}),
  }
}
