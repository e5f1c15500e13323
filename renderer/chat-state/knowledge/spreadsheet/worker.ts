import { workbookToMarkdown } from "./tables.ts"

export type WorkerResponse = { markdown: string } | { error: string }

addEventListener("message", async ({ data }: MessageEvent<Uint8Array>) => {
  let answer: WorkerResponse
  try {
    answer = { markdown: await workbookToMarkdown(data) }
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) }
  }
  postMessage(answer)
})
