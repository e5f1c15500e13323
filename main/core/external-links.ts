import { createHmac } from "node:crypto"
import { shell } from "#shell"
import { logger } from "./logger.ts"
import { writeRedirectPage } from "./redirect-page.ts"
import { getSetting } from "./settings/settings-store.ts"

export type LinkOutcome = { opened: true } | { opened: false; reason: string }

/** Opens a URL in the user's browser. Never rejects: a failure is logged, and the result has its reason. */
export async function openExternalLink(
  address: string,
  open: (url: string) => Promise<void> = url => shell.openExternal(url),
): Promise<LinkOutcome> {
  const url = URL.parse(address)
  if (!url) return refuse("Blocked external link with malformed URL")
  if (url.protocol !== "http:" && url.protocol !== "https:") {
    return refuse(`Blocked external link with disallowed protocol: ${url.protocol}`)
  }
  try {
    await open(hasToken(url) ? writeRedirectPage(await withPageKey(url)) : url.href)
    return { opened: true }
  } catch {
    return refuse(`Failed to open external URL: ${url.origin}`)
  }
}

/** Whether a URL has a token in its fragment, as that of the gateway's own page does. */
const hasToken = ({ hash }: URL) => new URLSearchParams(hash.slice(1)).has("token")

/**
 * Replaces the gateway's token, which gives full control of the gateway, with a key that can only read its page: an
 * open tab also sends what it has to another program that takes the port later. The gateway derives the same key.
 */
async function withPageKey(url: URL): Promise<string> {
  const parts = new URLSearchParams(url.hash.slice(1))
  const token = (await getSetting("gatewayToken")).trim()
  if (!token || parts.get("token") !== token) return url.href
  parts.set("token", createHmac("sha256", token).update("control page").digest("hex"))
  return `${url.href.split("#")[0]}#${parts}`
}

function refuse(reason: string): LinkOutcome {
  logger.warn(reason)
  return { opened: false, reason }
}
