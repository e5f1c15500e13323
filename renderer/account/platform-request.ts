import type { PlatformRequest } from "../../common/host/apiKey.ts"
import { hostApi } from "../core/host/host-api.ts"

export class LumarixRequestError extends Error {
  /** 0 when no answer came. */
  readonly status: number
  readonly body?: unknown

  constructor(message: string, status: number, body?: unknown) {
    super(message)
    this.name = "LumarixRequestError"
    this.status = status
    if (body !== undefined) this.body = body
  }
}

/** What every answer of the platform looks like. */
export interface PlatformBody<Data = unknown> {
  /** 200 when the platform did what was asked. */
  code?: number | string
  msg?: string
  data?: Data
  rows?: Data
  total?: number
}

/**
 * Asks the platform in the name of the signed-in user. Whether the platform did what was asked stands in the `code` of
 * the answer: only a request that failed on its way is thrown, as a `LumarixRequestError`.
 */
export async function platformRequest<Data = unknown>(
  path: string,
  options?: Omit<PlatformRequest, "path"> & { apiPrefix?: string },
): Promise<PlatformBody<Data>> {
  const answer = await hostApi.apiKey.proxy({ path, ...options }).catch(error => {
    throw new LumarixRequestError(error.message, 0)
  })
  if (answer.success) return (answer.body ?? {}) as PlatformBody<Data>
  const status = answer.status || 0
  throw new LumarixRequestError(answer.error || `LumarixAI request failed (${status})`, status, answer.body)
}

/** The platform writes yes in several ways. */
export const isYes = (value: unknown) => ["true", "1"].includes(String(value))
