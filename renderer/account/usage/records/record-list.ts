import { userChanges } from "../../current-user.ts"
import { LumarixRequestError, type PlatformBody, platformRequest } from "../../platform-request.ts"

/** One list of the platform, as far as it is here. */
export interface RecordList<Row> {
  /** None before the first answer. */
  rows: readonly Row[] | null
  total: number
  /** Of the first row: the pages are counted through. */
  firstNumber: number
  isLoading: boolean
  /** Why the last request brought nothing. The rows are those of an earlier one. */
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

/** Whether it is known what to show. */
export const isSettled = ({ rows, error }: RecordList<unknown>) => rows !== null || error !== null

/**
 * Loads one list. What is there stays until the answer comes, and also when none comes. Only the last request counts,
 * and only for the user who was signed in then.
 */
export function createListLoader<Row>(show: (change: Partial<RecordList<Row>>) => void) {
  let requests = 0
  return async (request: () => Promise<PlatformBody<Row[]>>, page?: PageQuery): Promise<void> => {
    const number = ++requests
    const users = userChanges()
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
    if (number === requests && users === userChanges()) show({ ...change, isLoading: false })
  }
}

/** The platform answers a refusal as it does a list: only the `code` tells. */
export async function requestRecords<Data>(
  ...request: Parameters<typeof platformRequest>
): Promise<PlatformBody<Data>> {
  const body = await platformRequest<Data>(...request)
  const code = Number(body.code ?? 200)
  if (code === 200) return body
  throw new LumarixRequestError(body.msg || `LumarixAI request failed (${code})`, code, body)
}
