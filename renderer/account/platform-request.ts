import type { PlatformRequest } from "../../common/host/apiKey.ts"
import { hostApi } from "../core/host/host-api.ts"

export class LumarixRequestError extends Error {
  /** 0 if no response came. */
  readonly status: number
  readonly body?: unknown

  constructor(message: string, status: number, body?: unknown) {
    super(message)
    this.name = "LumarixRequestError"
    this.status = status
    if (body !== undefined) this.body = body
  }
}

/** The form of all responses of the platform. */
export interface PlatformBody<Data = unknown> {
  /** 200 if the platform has fulfilled the request. */
  code?: number | string
  msg?: string
  data?: Data
  rows?: Data
  total?: number
}

/**
 * Sends a request to the platform for the signed-in user. Throws a `LumarixRequestError` only if the request itself
 * failed. Whether the platform has fulfilled it is in the `code` of the response.
 */
export async function platformRequest<Data = unknown>(
  path: string,
  options?: Omit<PlatformRequest, "path"> & { apiPrefix?: string },
): Promise<PlatformBody<Data>> {
  const response = await hostApi.apiKey.proxy({ path, ...options }).catch(error => {
    throw new LumarixRequestError(error.message, 0)
  })
  if (response.success) return (response.body ?? {}) as PlatformBody<Data>
  const status = response.status || 0
  throw new LumarixRequestError(
    response.error || `LumarixAI request failed (${status})`,
    status,
    response.body,
  )
}

/** The platform has several values for true. */
export const isYes = (value: unknown) => ["true", "1"].includes(String(value))
