import { z } from "zod"
import { readFolder } from "../core/files/read-folder.ts"
import { resolvePath } from "./paths.ts"
import { defineTool } from "./tool.ts"

export const list = defineTool({
  name: "list",
  description: "Lists what is in a folder; folders end with a slash.",
  input: z.object({ path: z.string().optional() }),
  kind: "read",
  title: input => input.path ?? ".",
  paths: input => [input.path ?? "."],
  async run({ path = "." }, { cwd }) {
    const folder = resolvePath(path, cwd)
    const entries = await readFolder(folder)
    const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
    return names.join("\n") || `${folder} is empty`
  },
})
