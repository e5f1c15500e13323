import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { decodeText } from "../../../files/decode-text.ts"
import type { CaptureFile } from "./capture-store.ts"

/** A file as part of a note. What can't be converted is named all the same. */
export async function fileSection({ name, size, path, content }: CaptureFile): Promise<string> {
  const head = `## ${name}`
  const without = (reason: string) => `${head}\n\n- Size: ${size} bytes\n\n> ${reason}`
  try {
    const answer = path ? await hostApi.files.readText(path) : content && (await readPasted(content))
    if (!answer) return without("File is larger than the current text conversion limit.")
    if (answer.ok) return `${head}\n\n${answer.content.trim()}`
    return without(`File could not be converted to Markdown text (${answer.error || "unsupported"}).`)
  } catch (error) {
    return without(`File conversion failed: ${errorMessage(error)}`)
  }
}

/** A pasted picture is no text, although it can be read as one. */
async function readPasted(file: File) {
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (bytes.subarray(0, 8192).includes(0)) return { ok: false, error: "binary" } as const
  return { ok: true, content: await decodeText(bytes) } as const
}
