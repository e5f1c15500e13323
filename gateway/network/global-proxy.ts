import http from "node:http"
import https from "node:https"

/**
 * Sends through the proxy of the environment, but never to this machine's own addresses: a proxy would look for them on
 * its machine. One whose address makes no sense must not keep the program from starting, since a model on this machine
 * needs none.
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
    // It may quote the address, with the password.
    const reason = (error as Error).message.replace(/\/\/.*@/gs, "//")
    console.error(`No proxy is used, its address must look like http://host:port: ${reason}`)
    return
  }
  if (!isSocks) return
  // That was only for `fetch`: all else would go past a SOCKS proxy.
  const { environmentProxyAgent } = await import("./proxy-agent.ts")
  const agent = environmentProxyAgent()
  Object.assign(http, { globalAgent: agent })
  Object.assign(https, { globalAgent: agent })
}

/** A SOCKS proxy gives one, and the application takes each line of errors for a warning. */
function silenceExperimentalWarnings(): void {
  const printers = process.listeners("warning")
  process.removeAllListeners("warning")
  process.on("warning", warning => {
    if (warning.name !== "ExperimentalWarning") for (const print of printers) print(warning)
  })
}
