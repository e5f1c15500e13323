import { createHmac } from "node:crypto"
import { readFileSync } from "node:fs"
import type { IncomingMessage, ServerResponse } from "node:http"
import { sameText } from "../server/handshake.ts"
import { state } from "../server/state.ts"
import { html } from "./html.ts"

/** No page of another origin may show this one in a frame, and nothing in a chat or a diary can run here. */
const headers = {
  "X-Frame-Options": "DENY",
  "Content-Security-Policy":
    "default-src 'none'; style-src 'self'; script-src 'self'; connect-src 'self'; img-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'",
  "X-Content-Type-Options": "nosniff",
  "Cache-Control": "no-store",
}

/** They hold no data: everybody on this machine can read them. */
const files: Record<string, [name: string, type: string]> = {
  "/": ["page.html", "text/html"],
  "/dreaming": ["page.html", "text/html"],
  "/icon.svg": ["icon.svg", "image/svg+xml"],
  "/page.css": ["page.css", "text/css"],
  "/page.js": ["page.js", "text/javascript"],
}

/** What the page puts into itself, by the path of the page. Loaded when somebody looks. */
const contents: Record<string, () => Promise<unknown>> = {
  "/content/": async () => (await import("./overview.ts")).overview(),
  "/content/dreaming": async () => (await import("./dreams.ts")).dreams(),
}

const withoutToken = html`<p class="note">
  Open this page from Tessro: the address that it opens has the key to what stands here.
</p>`

/**
 * Only reads this page. An open tab sends its key again and again, also to whoever takes the port when the gateway has
 * ended, and with the token itself they could command it. Tessro derives the same key for the address that it opens.
 */
const pageKey = () => createHmac("sha256", state.token).update("control page").digest("hex")

export async function answerPage({ url = "", headers: asked }: IncomingMessage, response: ServerResponse) {
  const path = url.split("?")[0]!
  const send = (status: number, type: string, body: string | Buffer) =>
    response.writeHead(status, { ...headers, "Content-Type": `${type}; charset=utf-8` }).end(body)

  const file = Object.hasOwn(files, path) && files[path]
  if (file) return send(200, file[1], readFileSync(new URL(file[0], import.meta.url)))
  const content = Object.hasOwn(contents, path) && contents[path]
  if (!content) return send(404, "text/plain", "Not found")
  const [, token = ""] = /^Bearer (.+)$/.exec(asked.authorization ?? "") ?? []
  const isKnown = [pageKey(), state.token].some(known => sameText(token, known))
  if (!isKnown) return send(401, "text/html", String(withoutToken))
  send(200, "text/html", String(await content()))
}
