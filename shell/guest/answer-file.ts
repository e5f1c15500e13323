import type { FileHandle } from "node:fs/promises"
import { fileURLToPath } from "node:url"
import type { Protocol } from "puppeteer-core"
import { toFileAddress } from "../../common/web-preview.ts"
import type { Session } from "../session/session.ts"
import type { FileRequest } from "../types.ts"
import { contentType } from "../window/content-type.ts"
import { openFile } from "./open-file.ts"

const largest = 50 * 1024 * 1024
const largestPart = 4 * 1024 * 1024

const own = "'self' blob: data:"
/** Stops what no request tells of, such as sockets. Documents that a page makes itself inherit it. */
const policy = [
  "default-src 'none'",
  `script-src ${own} 'unsafe-inline' 'unsafe-eval'`,
  `style-src ${own} 'unsafe-inline'`,
  ...["img-src", "font-src", "media-src", "worker-src", "frame-src"].map(kind => `${kind} ${own}`),
  // With 'self' a socket to a program on this machine would be one of its own.
  "connect-src blob: data:",
  "form-action 'none'",
  // Whatever the frame's element allows.
  "sandbox allow-scripts allow-forms allow-presentation allow-downloads",
].join("; ")

/** Modules and fonts are only used with this. A page that could read what it fetches could read the whole folder. */
const shared = new Set<Protocol.Network.ResourceType>(["Script", "Stylesheet", "Font"])

interface Part {
  start: number
  /** The byte after the last one. */
  end: number
}

interface Asker {
  resourceType: FileRequest["resourceType"]
  isGuest: boolean
  /** The file that its frame shows; none before the first. */
  page: string | undefined
}

export interface FileAnswer {
  /** The file's real path. */
  path: string
  status: number
  headers: Record<string, string>
  body: Buffer
}

/** The file behind an address, as a page may have it. Throws when there is none, or none for that page. */
export async function answerFile(
  { url: address, headers }: Protocol.Network.Request,
  kind: Protocol.Network.ResourceType,
  asker: Asker,
  session: Session,
): Promise<FileAnswer> {
  const url = toFileAddress(address)
  const { handle, path, size } = await openFile(fileURLToPath(url))
  try {
    if (!session.allows({ url, path, ...asker, page: asker.page ?? path }))
      throw new Error(`${url} is not for this page.`)
    if (size > largest) throw new Error(`${url} is too large for a page.`)
    const part = wantedPart(headers.Range, size)
    const body = part ? await readPart(handle, part) : await handle.readFile()
    return {
      path,
      status: part ? 206 : 200,
      headers: {
        "Content-Type": contentType(path, body),
        "Content-Security-Policy": policy,
        "X-Content-Type-Options": "nosniff",
        "Cache-Control": "no-store",
        "Accept-Ranges": "bytes",
        ...(part && { "Content-Range": `bytes ${part.start}-${part.end - 1}/${size}` }),
        ...(shared.has(kind) && { "Access-Control-Allow-Origin": "null" }),
      },
      body,
    }
  } finally {
    await handle.close()
  }
}

/** Players ask for a part from somewhere to the end, and for the next when they have used up what they got. */
function wantedPart(range: string | undefined, size: number): Part | undefined {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? "") ?? []
  const start = Number(first)
  if (!first || start >= size) return undefined
  return { start, end: Math.min(size, start + largestPart, last ? Number(last) + 1 : size) }
}

async function readPart(handle: FileHandle, { start, end }: Part): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(end - start), 0, end - start, start)
  return buffer.subarray(0, bytesRead)
}
