import { openWorkbook, type Workbook } from "./workbook.ts"

export type SheetRequest = { bytes: Uint8Array } | { sheet: number; page: number }
export type SheetResponse = { value: unknown } | { error: string }

let workbook: Workbook

async function resultOf(request: SheetRequest): Promise<unknown> {
  if ("sheet" in request) return workbook.page(request.sheet, request.page)
  workbook = await openWorkbook(request.bytes)
  return workbook.sheets
}

addEventListener("message", async ({ data }: MessageEvent<SheetRequest>) => {
  let response: SheetResponse
  try {
    response = { value: await resultOf(data) }
  } catch (error) {
    response = { error: error instanceof Error ? error.message : String(error) }
  }
  postMessage(response)
})
