import { existsSync } from "node:fs"
import { z } from "zod"
import { resolvePath } from "./paths.ts"
import { saveFile, shortText, versionOf } from "./text-file.ts"
import { changedFiles, defineTool } from "./tool.ts"

export const write = defineTool({
  name: "write",
  description: "Writes a text file, with its folders if needed. What stood in the file before is replaced.",
  input: z.object({ path: z.string(), content: z.string() }),
  kind: "edit",
  title: input => input.path,
  paths: input => [input.path],
  writes: true,
  async run({ path, content }, { cwd, knownVersion }) {
    const file = resolvePath(path, cwd)
    const [known, current] = [knownVersion(file), versionOf(file)]
    if (known && current && known !== current) {
      throw new Error(`${file} has changed since you read it: read it again.`)
    }
    const isNew = !existsSync(file)
    const before = isNew ? undefined : shortText(file)
    saveFile(file, content)
    const result = changedFiles(
      `Wrote ${Buffer.byteLength(content)} bytes to ${file}`,
      isNew ? { added: 1 } : { modified: 1 },
    )
    // The page shows what has changed. It can't read the file before it is written.
    return { ...result, details: { ...result.details, before } }
  },
})
