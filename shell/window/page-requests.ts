import type { Protocol } from "puppeteer-core"
import type { CDPSession } from "../browser/connect.ts"

interface PageRequest {
  /** Whether the request comes from the page itself, not from a frame in it. */
  isTop: boolean
  url: URL
  method: string
}

interface PageResponse {
  status?: number
  headers?: Record<string, string>
  body?: string | Uint8Array
}

/** Answers a request of the page, or returns undefined to leave it to the next handler. */
export type PageRequestHandler = (
  request: PageRequest,
) => PageResponse | undefined | Promise<PageResponse | undefined>

/** Answers a request with the response of the first handler that has one. Returns false if none has. */
export async function answerRequest(
  session: CDPSession,
  { requestId, request }: Protocol.Fetch.RequestPausedEvent,
  handlers: PageRequestHandler[],
  isTop: boolean,
): Promise<boolean> {
  const response = await findResponse(handlers, {
    isTop,
    url: new URL(request.url),
    method: request.method,
  })
  if (!response) return false
  const { status = 200, headers = {}, body = "" } = response
  await session.send("Fetch.fulfillRequest", {
    requestId,
    responseCode: status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: Buffer.from(body as Uint8Array).toString("base64"),
  })
  return true
}

async function findResponse(
  handlers: PageRequestHandler[],
  request: PageRequest,
): Promise<PageResponse | undefined> {
  try {
    for (const handler of handlers) {
      const response = await handler(request)
      if (response) return response
    }
    return undefined
  } catch (error) {
    return { status: 500, body: error instanceof Error ? error.message : String(error) }
  }
}
