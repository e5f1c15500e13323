import { workbookToMarkdown } from "./tables.ts"

export type WorkerResponse = { markdown: string } | { error: string }

addEventListener("message", async ({ data }: MessageEvent<Uint8Array>) => {
  let response: WorkerResponse
  try {
    response = { markdown: await workbookToMarkdown(data) }
  } catch (error) {
    response = { error: error instanceof Error ? error.message : String(error) }
  }
  postMessage(response)
})
