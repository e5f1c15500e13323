import { join } from "node:path"
import type { Connection } from "../browser/connect.ts"

/** Some things the browser lets only an extension do. The shell has small ones of its own for them. */
const usual = join(import.meta.dirname, "extension")

const loaded = new WeakMap<Connection, Map<string, Promise<string>>>()

/** Loaded a second time, it would lose its open pages. */
function extensionId(connection: Connection, path: string): Promise<string> {
  const ids = loaded.get(connection) ?? new Map<string, Promise<string>>()
  loaded.set(connection, ids)
  const known = ids.get(path)
  if (known) return known
  const loading = connection.send("Extensions.loadUnpacked", { path }).then(({ id }) => id)
  ids.set(path, loading)
  loading.catch(() => ids.delete(path))
  return loading
}

export interface ExtensionPage {
  run(expression: string): Promise<void>
  close(): void
}

/** One that nobody sees. */
export async function openExtensionPage(connection: Connection, path = usual): Promise<ExtensionPage> {
  const { targetId } = await connection.send("Target.createTarget", {
    url: `chrome-extension://${await extensionId(connection, path)}/blank.html`,
    background: true,
    hidden: true,
  })
  const session = await connection.createSession({ targetId } as never)
  return {
    async run(expression) {
      const { exceptionDetails } = await session.send("Runtime.evaluate", { expression, awaitPromise: true })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    },
    close: () => void connection.send("Target.closeTarget", { targetId }).catch(() => {}),
  }
}
