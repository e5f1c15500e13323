import { setTimeout as wait } from "node:timers/promises"
import type { CDPSession, Connection } from "../browser/connect.ts"

/** By the origin of the proxy. */
export type ProxyLogins = Record<string, { username: string; password: string }>

const retryIntervalMs = 5000

/**
 * Makes the browser cache the logins, by requests from a hidden page: for an image from another site it uses only a
 * cached login, and never asks for one. Retries until the proxies can be reached, or `isWanted` returns false.
 */
export async function cacheLogins(
  connection: Connection,
  logins: ProxyLogins,
  isWanted: () => boolean,
): Promise<void> {
  const { targetId } = await connection.send("Target.createTarget", {
    url: "about:blank",
    background: true,
    hidden: true,
  })
  try {
    const session = await connection.createSession({ targetId } as never)
    await answerProxies(session, logins)
    for (const scheme of ["http", "https"])
      while (isWanted() && !(await reachesProxy(session, scheme)))
        await wait(retryIntervalMs, undefined, { ref: false })
  } finally {
    connection.send("Target.closeTarget", { targetId }).catch(() => {})
  }
}

/** Sends a login to each proxy that asks the session for one. */
async function answerProxies(session: CDPSession, logins: ProxyLogins): Promise<void> {
  const answered = new Set<string>()
  session.on("Fetch.authRequired", ({ requestId, authChallenge: { source, origin } }) => {
    const login = source === "Proxy" && logins[origin]
    // A proxy that rejects a login asks for it again and again.
    const isNew = !answered.has(requestId)
    answered.add(requestId)
    const authChallengeResponse =
      login && isNew
        ? { response: "ProvideCredentials" as const, ...login }
        : { response: "CancelAuth" as const }
    session.send("Fetch.continueWithAuth", { requestId, authChallengeResponse }).catch(() => {})
  })
  session.on("Fetch.requestPaused", ({ requestId }) => {
    session.send("Fetch.continueRequest", { requestId }).catch(() => {})
  })
  await session.send("Fetch.enable", { handleAuthRequests: true })
}

/** Whether the proxy can be reached. The requested host doesn't exist, so the proxy itself responds. */
async function reachesProxy(session: CDPSession, scheme: string): Promise<boolean> {
  const { errorText = "" } = await session.send("Page.navigate", { url: `${scheme}://tessro.invalid/` })
  return !/PROXY_CONNECTION|TIMED_OUT|DISCONNECTED|NETWORK_CHANGED/.test(errorText)
}
