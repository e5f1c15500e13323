import type { FileHandle } from "node:fs/promises"
import { dirname, join } from "node:path"
import { fileURLToPath, pathToFileURL } from "node:url"
import type { Protocol } from "puppeteer-core"
import { guestUrlToFileUrl } from "../../common/web-preview.ts"
import type { Session } from "../session/session.ts"
import type { FileRequest } from "../types.ts"
import { contentType } from "../window/content-type.ts"
import { type OpenedFile, openFile } from "./open-file.ts"

const maxFileBytes = 50 * 1024 * 1024
const maxPartBytes = 4 * 1024 * 1024

const own = "'self' blob: data:"
/** Blocks what the shell can't intercept as a request, such as sockets. Documents that a page creates inherit it. */
const policy = [
  "default-src 'none'",
  `script-src ${own} 'unsafe-inline' 'unsafe-eval'`,
  `style-src ${own} 'unsafe-inline'`,
  ...["img-src", "font-src", "media-src", "worker-src", "frame-src"].map(kind => `${kind} ${own}`),
  // 'self' would allow sockets to the page's own host, whose name leads to this machine.
  "connect-src blob: data:",
  "form-action 'none'",
  // Applies even if the frame's element allows more.
  "sandbox allow-scripts allow-forms allow-presentation allow-downloads",
].join("; ")

/**
 * The browser requires a CORS header for modules and fonts. With that header on every response, a page could read the
 * whole folder.
 */
const corsResourceTypes = new Set<Protocol.Network.ResourceType>(["Script", "Stylesheet", "Font"])

interface Part {
  start: number
  /** The index after the last byte. */
  end: number
}

interface Requester {
  resourceType: FileRequest["resourceType"]
  isGuest: boolean
  /** The file that the frame shows. Undefined if its main document is requested. */
  page: string | undefined
}

export interface FileResponse {
  /** The file's real path, without links. */
  path: string
  status: number
  headers: Record<string, string>
  body: Buffer
}

/**
 * Returns the response to an untrusted page's request for a file. Throws if there is no such file, or if the page may
 * not have it.
 */
export async function createFileResponse(
  { url: address, headers }: Protocol.Network.Request,
  kind: Protocol.Network.ResourceType,
  requester: Requester,
  session: Session,
): Promise<FileResponse> {
  const url = guestUrlToFileUrl(address)
  const { handle, path, size } = await openAllowed(url, requester, session).catch(error => {
    if (!requester.page) throw error
    // Built sites name their files from their own top folder, as `/assets/index.js`: the page would stay white. A file
    // at the path itself that the page may not read counts as missing, or the page could find out which files exist.
    const place = join(dirname(requester.page), fileURLToPath(url))
    return openAllowed(pathToFileURL(place).href, requester, session)
  })
  try {
    if (size > maxFileBytes) throw new Error(`${url} is too large for a page.`)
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
        ...(corsResourceTypes.has(kind) && { "Access-Control-Allow-Origin": "null" }),
      },
      body,
    }
  } finally {
    await handle.close()
  }
}

async function openAllowed(url: string, requester: Requester, session: Session): Promise<OpenedFile> {
  const file = await openFile(fileURLToPath(url))
  if (session.allows({ url, path: file.path, ...requester, page: requester.page ?? file.path })) return file
  await file.handle.close()
  throw new Error(`${url} is not for this page.`)
}

/**
 * Returns the requested range, shortened if it is large. A media player requests everything from a position on. If it
 * gets less, it requests the rest later.
 */
function wantedPart(range: string | undefined, size: number): Part | undefined {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? "") ?? []
  const start = Number(first)
  if (!first || start >= size) return undefined
  return { start, end: Math.min(size, start + maxPartBytes, last ? Number(last) + 1 : size) }
}

async function readPart(handle: FileHandle, { start, end }: Part): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(end - start), 0, end - start, start)
  return buffer.subarray(0, bytesRead)
}
