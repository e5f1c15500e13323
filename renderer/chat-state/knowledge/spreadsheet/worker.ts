import { workbookToMarkdown } from "./tables.ts"

export interface TableRequest {
  bytes: Uint8Array
  /** Text with one line for each row. */
  isPlainTable: boolean
}
export type TableAnswer = { markdown: string } | { error: string }

addEventListener("message", ({ data }: MessageEvent<TableRequest>) => {
  let answer: TableAnswer
  try {
    answer = { markdown: workbookToMarkdown(data.bytes, data.isPlainTable) }
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) }
  }
  postMessage(answer)
})
