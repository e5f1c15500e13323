import { join } from "node:path"
import type { Connection } from "../browser/connect.ts"
import { openExtensionPage } from "../window/extension-page.ts"

/** By "host:port" of the proxy that asks for it. */
export type ProxyLogins = Record<string, { username: string; password: string }>

/**
 * An extension of its own, only for those who need it: when it is loaded, requests that a page has just made may fail.
 */
const extension = join(import.meta.dirname, "login-extension")

/** Answers for the browser, in a hidden page, whenever a proxy wants a login. */
export async function answerWithLogins(connection: Connection, logins: ProxyLogins) {
  const page = await openExtensionPage(connection, extension)
  await page.run(`(${answer})(${JSON.stringify(logins)})`)
  return {
    /** Resolves when the proxies know the browser, or don't answer. */
    introduce: () =>
      page.run("Promise.race([introduce(), new Promise(resolve => setTimeout(resolve, 1000))])"),
    close: page.close,
  }
}

interface Event<Details> {
  addListener(listener: (details: Details) => object | undefined, filter: object, options?: string[]): void
}

interface ExtensionWorld {
  chrome: {
    webRequest?: {
      onAuthRequired: Event<{
        isProxy: boolean
        requestId: string
        challenger: { host: string; port: number }
      }>
      onHeadersReceived: Event<{ statusCode: number; url: string }>
    }
  }
  introduce(): Promise<unknown>
}

/** Runs in the extension's page, so it uses nothing from outside. */
async function answer(logins: ProxyLogins): Promise<void> {
  const world = globalThis as unknown as ExtensionWorld
  const everything = { urls: ["<all_urls>"] }
  const nowhere = "tessro.invalid"
  const answered = new Set<string>()
  // In its first moments the page doesn't have all of it.
  while (!world.chrome.webRequest) await new Promise(resolve => setTimeout(resolve, 10))
  const { onAuthRequired, onHeadersReceived } = world.chrome.webRequest
  onAuthRequired.addListener(
    ({ isProxy, requestId, challenger }) => {
      const authCredentials = isProxy && logins[`${challenger.host}:${challenger.port}`]
      if (!authCredentials) return {}
      // Whoever refuses a login goes on asking for one.
      if (answered.has(requestId)) return { cancel: true }
      answered.add(requestId)
      return { authCredentials }
    },
    everything,
    ["blocking"],
  )
  // For a picture from elsewhere the browser asks for no login, it only uses one that it knows from another request.
  world.introduce = () =>
    Promise.allSettled(["http", "https"].map(scheme => fetch(`${scheme}://${nowhere}/`, { mode: "no-cors" })))
  onHeadersReceived.addListener(({ statusCode, url }) => {
    if (statusCode === 407 && !url.includes(nowhere)) world.introduce()
    return undefined
  }, everything)
}
