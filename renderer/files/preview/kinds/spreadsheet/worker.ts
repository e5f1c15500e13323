import { openWorkbook, type Workbook } from "./workbook.ts"

export type SheetRequest = { bytes: Uint8Array } | { sheet: number; page: number }
export type SheetAnswer = { value: unknown } | { error: string }

let workbook: Workbook

function answer(request: SheetRequest): unknown {
  if ("sheet" in request) return workbook.page(request.sheet, request.page)
  workbook = openWorkbook(request.bytes)
  return workbook.sheets
}

addEventListener("message", ({ data }: MessageEvent<SheetRequest>) => {
  let reply: SheetAnswer
  try {
    reply = { value: answer(data) }
  } catch (error) {
    reply = { error: error instanceof Error ? error.message : String(error) }
  }
  postMessage(reply)
})
