import { once } from "node:events"
import type { ServerResponse } from "node:http"

export const callbackPath = "/auth/callback"

interface Callback {
  port: number
  state: string
  /** Closes the server. */
  signal: AbortSignal
  onCode(code: string): void
  /** The user or the provider said no. */
  onRefusal(reason: string): void
}

/** Waits on this machine for the browser to come back from the provider's page. False when the port is taken. */
export async function startOAuthCallbackServer(callback: Callback): Promise<boolean> {
  // Costs 45 ms at the place where it is first imported, and hardly any start needs it.
  const { createServer } = await import("node:http")
  const server = createServer((request, response) => {
    const address = URL.parse(request.url ?? "/", "http://localhost")
    // With a connection that is kept the server would not close.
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
