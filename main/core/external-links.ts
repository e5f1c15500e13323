import { createHmac } from "node:crypto"
import { shell } from "#shell"
import { logger } from "./logger.ts"
import { writeLeadingPage } from "./redirect-page.ts"
import { getSetting } from "./settings/settings-store.ts"

export type LinkOutcome = { opened: true } | { opened: false; reason: string }

/** Hands a web address to the user's browser. Never fails: what went wrong is logged and told in the answer. */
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
    await open(holdsToken(url) ? writeLeadingPage(await withPageKey(url)) : url.href)
    return { opened: true }
  } catch {
    return refuse(`Failed to open external URL: ${url.origin}`)
  }
}

/** As the address of the gateway's own page does. */
const holdsToken = ({ hash }: URL) => new URLSearchParams(hash.slice(1)).has("token")

/**
 * The gateway's page gets a key that only reads it, in place of the token that commands the gateway: a tab left open
 * sends it also to another program that has taken the port. The gateway derives the same key.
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
