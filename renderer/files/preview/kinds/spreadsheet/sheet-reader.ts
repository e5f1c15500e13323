import type { SheetRow, SheetSummary } from "./workbook.ts"
import type { SheetRequest, SheetResponse } from "./worker.ts"

/**
 * Returns the milliseconds after which reading a workbook is ended. A file of 1 KB can name a billion cells, which would
 * take all memory and crash the page. Honest ones of 50 MB take a minute or more on a slow computer.
 */
export const maxReadingMs = ({ length }: Uint8Array) => 15_000 + length / 200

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
    async open(bytes) {
      const timer = setTimeout(() => {
        worker.terminate()
        waiting.shift()?.reject(new Error("The file is too large to be shown."))
      }, maxReadingMs(bytes))
      return sendRequest<SheetSummary[]>({ bytes }).finally(() => clearTimeout(timer))
    },
    page: (sheet, page) => sendRequest({ sheet, page }),
    end: () => worker.terminate(),
  }
}
