/*
 * Converts a spreadsheet attachment to Markdown: the host reads the file, up to a size limit, and
 * a worker used for this one file does the conversion. A failed read returns a quoted reason as
 * text, while a failure or timeout in the worker rejects, so callers must handle both.
 */
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { maxReadingMs } from "../../../files/preview/kinds/spreadsheet/sheet-reader.ts"
import type { WorkerResponse } from "./worker.ts"

const maxBytes = 5 * 1024 * 1024

export const isSpreadsheetAttachment = ({ fileName, mimeType }: StagedAttachment): boolean =>
  /\.(?:xlsx|xls|csv)$/i.test(fileName) || /spreadsheet|excel|csv/i.test(mimeType)

export async function spreadsheetToMarkdown(file: StagedAttachment): Promise<string> {
  const response = await hostApi.files.readBinary(file.stagedPath, { maxBytes })
  if (!response.ok) return `> Spreadsheet conversion failed: ${response.error || "unsupported"}.`
  return convertInWorker(response.data)
}

/** Uses a worker: reading a large workbook takes seconds, and would block the page. */
async function convertInWorker(bytes: Uint8Array): Promise<string> {
  const worker = new Worker(new URL("./worker.ts", import.meta.url), { type: "module" })
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    // The `await` matters: without it, `finally` would terminate the worker before it could
    // answer. A timeout only rejects the promise, and `finally` then stops the work.
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<WorkerResponse>) =>
        "markdown" in data ? resolve(data.markdown) : reject(new Error(data.error))
      timer = setTimeout(() => reject(new Error("The file is too large to be shown.")), maxReadingMs(bytes))
      worker.onerror = ({ message }) => reject(new Error(message || "The reader stopped."))
      worker.postMessage(bytes)
    })
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
