import { createHmac } from "node:crypto"
import { readFileSync } from "node:fs"
import type { IncomingMessage, ServerResponse } from "node:http"
import { equalsInConstantTime } from "../server/handshake.ts"
import { serverState } from "../server/server-state.ts"
import { html } from "./html.ts"

/** No other page can frame this one (clickjacking), and nothing in a chat or a diary can run as a script (XSS). */
const headers = {
  "X-Frame-Options": "DENY",
  "Content-Security-Policy":
    "default-src 'none'; style-src 'self'; script-src 'self'; connect-src 'self'; img-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'",
  "X-Content-Type-Options": "nosniff",
  "Cache-Control": "no-store",
}

/** Served without a token, since they contain no data. */
const files: Record<string, [name: string, type: string]> = {
  "/": ["page.html", "text/html"],
  "/dreaming": ["page.html", "text/html"],
  "/icon.svg": ["icon.svg", "image/svg+xml"],
  "/page.css": ["page.css", "text/css"],
  "/page.js": ["page.js", "text/javascript"],
}

/** The contents that the page's script fetches, by path. Imported on demand. */
const contents: Record<string, () => Promise<unknown>> = {
  "/content/": async () => (await import("./overview-page.ts")).renderOverview(),
  "/content/dreaming": async () => (await import("./dreams-page.ts")).renderDreams(),
}

const withoutToken = html`<p class="note">
  Open this page from Tessro: the address that it opens has the key to what stands here.
</p>`

/**
 * Returns a key that can only read this page. An open tab keeps sending it, even to a program that takes the port after
 * the gateway's end: with the token itself, that program could control the next gateway. The application's
 * `withPageKey` derives the same key for the URL that it opens.
 */
const pageKey = () => createHmac("sha256", serverState.token).update("control page").digest("hex")

export async function servePage(
  { url = "", headers: requestHeaders }: IncomingMessage,
  response: ServerResponse,
) {
  const path = url.split("?")[0]!
  const send = (status: number, type: string, body: string | Buffer) =>
    response.writeHead(status, { ...headers, "Content-Type": `${type}; charset=utf-8` }).end(body)

  const file = Object.hasOwn(files, path) && files[path]
  if (file) return send(200, file[1], readFileSync(new URL(file[0], import.meta.url)))
  const content = Object.hasOwn(contents, path) && contents[path]
  if (!content) return send(404, "text/plain", "Not found")
  const [, token = ""] = /^Bearer (.+)$/.exec(requestHeaders.authorization ?? "") ?? []
  // The application's action `controlUi` returns a URL with the token itself.
  const isKnown = [pageKey(), serverState.token].some(known => equalsInConstantTime(token, known))
  if (!isKnown) return send(401, "text/html", String(withoutToken))
  send(200, "text/html", String(await content()))
}
