import { userChangeCount } from "../../current-user.ts"
import { LumarixRequestError, type PlatformBody, platformRequest } from "../../platform-request.ts"

/** A list of the platform, with the rows of one page. */
export interface RecordList<Row> {
  /** Null until the first response. */
  rows: readonly Row[] | null
  total: number
  /** The number of the first row, counted across all pages. */
  firstNumber: number
  isLoading: boolean
  /** Set if the last request failed. The rows are then those of an earlier one. */
  error: LumarixRequestError | null
}

export interface PageQuery {
  pageNum: number
  pageSize: number
}

export const emptyList: RecordList<never> = {
  rows: null,
  total: 0,
  firstNumber: 1,
  isLoading: false,
  error: null,
}

/** Whether the first request has succeeded or failed. */
export const hasResponded = ({ rows, error }: RecordList<unknown>) => rows !== null || error !== null

/**
 * Returns a function that loads a list. The old rows stay until the response arrives, and if the request fails. Only
 * the last request counts, and only for the user who was signed in then.
 */
export function createListLoader<Row>(show: (change: Partial<RecordList<Row>>) => void) {
  let requestCount = 0
  return async (request: () => Promise<PlatformBody<Row[]>>, page?: PageQuery): Promise<void> => {
    const number = ++requestCount
    const countBefore = userChangeCount()
    show({ isLoading: true })
    const change = await request().then(
      ({ rows, data, total }): Partial<RecordList<Row>> => ({
        rows: [rows, data].find(Array.isArray) ?? [],
        total: total ?? 0,
        firstNumber: page ? (page.pageNum - 1) * page.pageSize + 1 : 1,
        error: null,
      }),
      (error: LumarixRequestError) => ({ error }),
    )
    if (number === requestCount && countBefore === userChangeCount()) show({ ...change, isLoading: false })
  }
}

/** Throws if the platform refuses the request, which only the `code` of its response shows. */
export async function requestRecords<Data>(
  ...request: Parameters<typeof platformRequest>
): Promise<PlatformBody<Data>> {
  const body = await platformRequest<Data>(...request)
  const code = Number(body.code ?? 200)
  if (code === 200) return body
  throw new LumarixRequestError(body.msg || `LumarixAI request failed (${code})`, code, body)
}
