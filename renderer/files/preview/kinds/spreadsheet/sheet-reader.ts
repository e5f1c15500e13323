import type { SheetRow, SheetSummary } from "./workbook.ts"
import type { SheetAnswer, SheetRequest } from "./worker.ts"

export interface SheetReader {
  open(bytes: Uint8Array): Promise<SheetSummary[]>
  page(sheet: number, page: number): Promise<SheetRow[]>
  /** Also in the middle of its work. What was asked for is never answered then. */
  end(): void
}

/** A large workbook takes seconds to read and stays with its reader; the page only gets the rows that it draws. */
export function startSheetReader(): SheetReader {
  const worker = new Worker(new URL("./worker.ts", import.meta.url), { type: "module" })
  /** Answers come in the order of the requests. */
  const waiting: PromiseWithResolvers<unknown>[] = []
  worker.addEventListener("message", ({ data }: MessageEvent<SheetAnswer>) => {
    const request = waiting.shift()
    if ("error" in data) request?.reject(new Error(data.error))
    else request?.resolve(data.value)
  })
  worker.addEventListener("error", ({ message }) => {
    for (const request of waiting.splice(0)) request.reject(new Error(message || "The reader stopped."))
  })
  const ask = <T>(request: SheetRequest): Promise<T> => {
    const answer = Promise.withResolvers<unknown>()
    waiting.push(answer)
    worker.postMessage(request)
    return answer.promise as Promise<T>
  }
  return {
    open: bytes => ask({ bytes }),
    page: (sheet, page) => ask({ sheet, page }),
    end: () => worker.terminate(),
  }
}
