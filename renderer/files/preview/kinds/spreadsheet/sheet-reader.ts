import type { SheetRow, SheetSummary } from "./workbook.ts"
import type { SheetRequest, SheetResponse } from "./worker.ts"

export interface SheetReader {
  open(bytes: Uint8Array): Promise<SheetSummary[]>
  page(sheet: number, page: number): Promise<SheetRow[]>
  /** Ends the reader, even while it works. Its pending promises never settle. */
  end(): void
}

/**
 * Starts a worker that reads and keeps a workbook, since a large one takes seconds. The page only gets the rows that it
 * shows.
 */
export function startSheetReader(): SheetReader {
  const worker = new Worker(new URL("./worker.ts", import.meta.url), { type: "module" })
  /** The pending requests. The worker responds in their order. */
  const waiting: PromiseWithResolvers<unknown>[] = []
  worker.addEventListener("message", ({ data }: MessageEvent<SheetResponse>) => {
    const request = waiting.shift()
    if ("error" in data) request?.reject(new Error(data.error))
    else request?.resolve(data.value)
  })
  worker.addEventListener("error", ({ message }) => {
    for (const request of waiting.splice(0)) request.reject(new Error(message || "The reader stopped."))
  })
  const sendRequest = <T>(request: SheetRequest): Promise<T> => {
    const response = Promise.withResolvers<unknown>()
    waiting.push(response)
    worker.postMessage(request)
    return response.promise as Promise<T>
  }
  return {
    open: bytes => sendRequest({ bytes }),
    page: (sheet, page) => sendRequest({ sheet, page }),
    end: () => worker.terminate(),
  }
}
