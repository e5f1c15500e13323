import { join } from "node:path"
import type { Connection } from "../browser/connect.ts"

/** The shell's own small extension, for what the browser allows only extensions to do. */
const extension = join(import.meta.dirname, "extension")

const loaded = new WeakMap<Connection, Promise<string>>()

/** Loaded a second time, the extension would lose its open pages. */
function extensionId(connection: Connection): Promise<string> {
  const known = loaded.get(connection)
  if (known) return known
  const loading = connection.send("Extensions.loadUnpacked", { path: extension }).then(({ id }) => id)
  loaded.set(connection, loading)
  loading.catch(() => loaded.delete(connection))
  return loading
}

export interface ExtensionPage {
  run(expression: string): Promise<void>
  close(): void
}

/** Opens a hidden page of the extension. */
export async function openExtensionPage(connection: Connection): Promise<ExtensionPage> {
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
