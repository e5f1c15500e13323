import { access, readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { z } from "zod"
import { resolvePath } from "./paths.ts"
import { defineTool } from "./tool.ts"

const largest = 20 * 1024 * 1024

const pictures: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
}

export const read = defineTool({
  name: "read",
  description:
    "Reads a text file, or shows a picture. `offset` is the first line (from 1), `limit` the number of lines.",
  input: z.object({
    path: z.string(),
    offset: z.int().min(1).optional(),
    limit: z.int().min(1).optional(),
  }),
  kind: "read",
  title: input => input.path,
  paths: input => [input.path],
  async run({ path, offset = 1, limit }, { cwd }) {
    const file = resolvePath(path, cwd)
    const mimeType = pictures[extname(file).toLowerCase()]
    if (mimeType) {
      // Looked at here so that a missing picture is told now and not at the next request.
      await access(file)
      return {
        content: [
          { type: "text", text: `Picture ${file}` },
          { type: "image", path: file, mimeType },
        ],
      }
    }
    const bytes = await readSmallFile(file)
    if (bytes.subarray(0, 8000).includes(0)) throw new Error(`${file} is a binary file`)
    const lines = bytes.toString("utf8").split("\n")
    if (offset > lines.length) throw new Error(`${file} has only ${lines.length} lines`)
    return lines.slice(offset - 1, limit && offset - 1 + limit).join("\n")
  },
})

async function readSmallFile(path: string): Promise<Buffer> {
  const info = await stat(path)
  if (info.isDirectory()) throw new Error(`${path} is a folder`)
  if (!info.isFile()) throw new Error(`${path} is no ordinary file`)
  if (info.size > largest) throw new Error(`${path} is too large to read: ${info.size} bytes`)
  return await readFile(path)
}
