import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { decodeText } from "../../../files/decode-text.ts"
import type { CaptureFile } from "./capture-store.ts"

/**
 * Returns a file's text as a section of a note. If the file can't be converted, the section has its name, its size and
 * the reason.
 */
export async function fileToSection({ name, size, path, content }: CaptureFile): Promise<string> {
  const head = `## ${name}`
  const without = (reason: string) => `${head}\n\n- Size: ${size} bytes\n\n> ${reason}`
  try {
    const response = path ? await hostApi.files.readText(path) : content && (await readPasted(content))
    if (!response) return without("File is larger than the current text conversion limit.")
    if (response.ok) return `${head}\n\n${response.content.trim()}`
    return without(`File could not be converted to Markdown text (${response.error || "unsupported"}).`)
  } catch (error) {
    return without(`File conversion failed: ${errorMessage(error)}`)
  }
}

/** Reads a pasted file as text. A zero byte marks a binary file such as an image, which could be decoded as well. */
async function readPasted(file: File) {
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (bytes.subarray(0, 8192).includes(0)) return { ok: false, error: "binary" } as const
  return { ok: true, content: await decodeText(bytes) } as const
}
