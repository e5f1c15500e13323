import { createRequire } from "node:module"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"

const require = createRequire(import.meta.url)

/** Loaded when the first skill is read: the page asks for new skills at every start, and that needs none of it. */
const parseYaml = (text: string): unknown =>
  (require("yaml") as typeof import("yaml")).parse(text, { logLevel: "error", uniqueKeys: false })

/** The block between two lines `---` at the very beginning of a text, and what stands below it. */
export function readFrontMatter(text: string): { fields: JsonObject; body: string } {
  const plain = text.replace(/^\uFEFF/, "").replaceAll("\r\n", "\n")
  const [block, yaml] = /^---[^\S\n]*\n(?:(.*?)\n)??---[^\S\n]*(?:\n|$)/s.exec(plain) ?? []
  if (block === undefined) return { fields: {}, body: plain }
  return { fields: parseFields(yaml ?? ""), body: plain.slice(block.length) }
}

function parseFields(yaml: string): JsonObject {
  try {
    const fields = parseYaml(yaml)
    return isPlainObject(fields) ? fields : {}
  } catch {
    // Mostly a colon in the description, which people write without quotes.
    const lines = yaml.matchAll(/^(name|slug|description|version):(.*)$/gm)
    return Object.fromEntries(
      [...lines].map(([, name, value]) => [name, value!.trim().replace(/^(["'])(.*)\1$/, "$2")]),
    )
  }
}

/** What a text without description is about: its first line below the headings, else its first heading. */
export function describeBody(body: string): string {
  const lines = body.split("\n").map(line => line.trim())
  const isHeading = (line: string) => /^#{1,6}\s/.test(line)
  const line = lines.find(line => line && line !== "---" && !isHeading(line))
  if (line) return line.replace(/^[-*] /, "")
  return lines.find(isHeading)?.replace(/^#+\s+/, "") ?? "No description available."
}
