import http from "node:http"
import https from "node:https"

/**
 * Uses the proxy from the environment variables, but never for this computer's own addresses, which a proxy would look
 * for on its own machine. An invalid proxy URL must not keep the gateway from starting, since a local model needs no
 * proxy.
 */
export async function setGlobalProxy(): Promise<void> {
  const { no_proxy, NO_PROXY, http_proxy, HTTP_PROXY, https_proxy, HTTPS_PROXY } = process.env
  const direct = [no_proxy || NO_PROXY || [], "localhost", "127.0.0.1", "::1"].flat().join(",")
  const isSocks = [http_proxy || HTTP_PROXY, https_proxy || HTTPS_PROXY].some(proxy =>
    /^socks/i.test(proxy ?? ""),
  )
  if (isSocks) silenceExperimentalWarnings()
  try {
    http.setGlobalProxyFromEnv({ ...process.env, no_proxy: direct })
  } catch (error) {
    // The message can quote the URL, with its password.
    const reason = (error as Error).message.replace(/\/\/.*@/gs, "//")
    console.error(`No proxy is used, its address must look like http://host:port: ${reason}`)
    return
  }
  if (!isSocks) return
  // `setGlobalProxyFromEnv` uses a SOCKS proxy only for `fetch`. All other requests would bypass it.
  const { environmentProxyAgent } = await import("./proxy-agent.ts")
  const agent = environmentProxyAgent()
  Object.assign(http, { globalAgent: agent })
  Object.assign(https, { globalAgent: agent })
}

/**
 * Drops Node's experimental warnings: a SOCKS proxy causes one, and the application logs the gateway's stderr as
 * warnings.
 */
function silenceExperimentalWarnings(): void {
  const printers = process.listeners("warning")
  process.removeAllListeners("warning")
  process.on("warning", warning => {
    if (warning.name !== "ExperimentalWarning") for (const print of printers) print(warning)
  })
}
