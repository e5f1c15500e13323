import { createRequire } from "node:module"
import { isObject } from "../../config/parse-json.ts"

const require = createRequire(import.meta.url)

/** Loaded with the first skill, since it takes a good part of a command's start. */
const parseYaml = (text: string): unknown =>
  (require("yaml") as typeof import("yaml")).parse(text, { logLevel: "error", uniqueKeys: false })

type FrontMatter = { fields: Record<string, unknown>; body: string }

/**
 * Splits a text into its front matter, which is YAML between two lines `---` at the very beginning, and the body below.
 */
export function readFrontMatter(text: string): FrontMatter {
  const [block, yaml] = /^---[^\S\n]*\n(?:(.*?)\n)??---[^\S\n]*(?:\n|$)/s.exec(text) ?? []
  if (block === undefined) return { fields: {}, body: text }
  return { fields: parseFields(yaml ?? ""), body: text.slice(block.length) }
}

/** Characters. The parser needs minutes for some longer texts, and all chats would wait. */
const maxYamlLength = 16_000

function parseFields(yaml: string): Record<string, unknown> {
  try {
    if (yaml.length > maxYamlLength) throw new Error("The front matter is too long")
    const fields = parseYaml(yaml)
    return isObject(fields) ? fields : {}
  } catch {
    // Most other errors are a colon in the description, which people write without quotes.
    const lines = yaml.matchAll(/^(name|slug|description|version):(.*)$/gm)
    return Object.fromEntries(
      [...lines].map(([, name, value]) => [name, value!.trim().replace(/^(["'])(.*)\1$/, "$2")]),
    )
  }
}

/** Returns a description for a skill that has none: its first line below the headings, or else its first heading. */
export function describeBody(body: string): string {
  const lines = body.split("\n").map(line => line.trim())
  const isHeading = (line: string) => /^#{1,6}\s/.test(line)
  const line = lines.find(line => line && line !== "---" && !isHeading(line))
  if (line) return line.replace(/^[-*] /, "")
  return lines.find(isHeading)?.replace(/^#+\s+/, "") ?? "No description available."
}
