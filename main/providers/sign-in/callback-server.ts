import { once } from "node:events"
import type { ServerResponse } from "node:http"

export const callbackPath = "/auth/callback"

interface CallbackServerOptions {
  port: number
  state: string
  /** Closes the server when it aborts. */
  signal: AbortSignal
  onCode(code: string): void
  /** Called if the user or the provider has refused. */
  onRefusal(reason: string): void
}

/**
 * Starts the server to which the provider's page redirects the browser. Resolves with true once it listens, or with
 * false if the port is in use or the signal has aborted.
 */
export async function startOAuthCallbackServer(callback: CallbackServerOptions): Promise<boolean> {
  // The first import of `node:http` takes 45 ms, and hardly any start needs it.
  const { createServer } = await import("node:http")
  const server = createServer((request, response) => {
    const address = URL.parse(request.url ?? "/", "http://localhost")
    // A keep-alive connection would keep the server from closing.
    response.setHeader("connection", "close")
    if (address?.pathname !== callbackPath) return refuse(response, 404, "Not found")
    const { searchParams } = address
    if (searchParams.get("state") !== callback.state) return refuse(response, 400, "State mismatch")
    const code = searchParams.get("code")
    if (!code) {
      refuse(response, 400, "Missing authorization code")
      const reason = searchParams.get("error_description") || searchParams.get("error")
      if (reason) callback.onRefusal(reason)
      return
    }
    response.writeHead(200, { "content-type": "text/html; charset=utf-8" }).end(successPage)
    callback.onCode(code)
  })
  try {
    server.listen({ port: callback.port, host: "127.0.0.1", signal: callback.signal })
    await once(server, "listening", { signal: callback.signal })
    return true
  } catch {
    return false
  }
}

function refuse(response: ServerResponse, status: number, reason: string): void {
  response.writeHead(status, { "content-type": "text/plain" }).end(reason)
}

const successPage = `<!doctype html>
<html lang="en">
<meta name="color-scheme" content="light dark">
<title>Authentication successful</title>
<body style="font: 16px system-ui; margin: 20vh auto; max-width: 30em; text-align: center">
<p>Authentication successful. Return to Tessro to continue.</p>
</html>
`
