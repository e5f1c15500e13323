import { fileURLToPath } from "node:url"
import type { Protocol } from "puppeteer-core"
import { toFileAddress } from "../../common/web-preview.ts"
import type { Session } from "../session/session.ts"
import type { FileRequest } from "../types.ts"
import { contentType } from "../window/content-type.ts"
import { openFile } from "./open-file.ts"

const largest = 50 * 1024 * 1024

const own = "'self' blob: data:"
/** Stops what no request tells of, such as sockets. Documents that a page makes itself inherit it. */
const policy = [
  "default-src 'none'",
  `script-src ${own} 'unsafe-inline' 'unsafe-eval'`,
  `style-src ${own} 'unsafe-inline'`,
  ...["img-src", "font-src", "media-src", "worker-src", "frame-src", "connect-src"].map(
    kind => `${kind} ${own}`,
  ),
  "form-action 'none'",
  // Whatever the frame's element allows.
  "sandbox allow-scripts allow-forms allow-presentation allow-downloads",
].join("; ")

/** Modules and fonts are only used with this. A page that could read what it fetches could read the whole folder. */
const shared = new Set<Protocol.Network.ResourceType>(["Script", "Stylesheet", "Font"])

interface Answer {
  headers: Record<string, string>
  body: Buffer
}

/** The file behind an address, as a page may have it. Throws when there is none, or none for that page. */
export async function answerFile(
  address: string,
  kind: Protocol.Network.ResourceType,
  asker: Pick<FileRequest, "resourceType" | "isGuest">,
  session: Session,
): Promise<Answer> {
  const url = toFileAddress(address)
  const { handle, path, size } = await openFile(fileURLToPath(url))
  try {
    if (!session.allows({ url, path, ...asker })) throw new Error(`${url} is not for this page.`)
    if (size > largest) throw new Error(`${url} is too large for a page.`)
    const body = await handle.readFile()
    return {
      headers: {
        "Content-Type": contentType(path, body),
        "Content-Security-Policy": policy,
        "X-Content-Type-Options": "nosniff",
        "Cache-Control": "no-store",
        ...(shared.has(kind) && { "Access-Control-Allow-Origin": "null" }),
      },
      body,
    }
  } finally {
    await handle.close()
  }
}
