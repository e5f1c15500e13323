import { createRequire } from "node:module"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

const require = createRequire(import.meta.url)

/**
 * The `yaml` package is loaded only when the first skill is read: the page's request for new skills at every start
 * doesn't need it.
 */
const parseYaml = (text: string): unknown =>
  (require("yaml") as typeof import("yaml")).parse(text, { logLevel: "error", uniqueKeys: false })

/**
 * Splits a text into the fields between two lines `---` at its very beginning (the front matter), and the body below
 * them.
 */
export function readFrontMatter(text: string): { fields: JsonObject; body: string } {
  const plain = text.replace(/^\uFEFF/, "").replaceAll("\r\n", "\n")
  const [block, yaml] = /^---[^\S\n]*\n(?:(.*?)\n)??---[^\S\n]*(?:\n|$)/s.exec(plain) ?? []
  if (block === undefined) return { fields: {}, body: plain }
  return { fields: parseFields(yaml ?? ""), body: plain.slice(block.length) }
}

/** Characters. Somebody else's skills could have longer texts that keep the parser, and so Tessro, busy for minutes. */
const maxYamlLength = 16_000

function parseFields(yaml: string): JsonObject {
  try {
    if (yaml.length > maxYamlLength) throw new Error("The front matter is too long")
    const fields = parseYaml(yaml)
    return isPlainObject(fields) ? fields : {}
  } catch {
    // Mostly, the YAML is invalid because of a colon in the description, which people write without quotes.
    const lines = yaml.matchAll(/^(name|slug|description|version):(.*)$/gm)
    return Object.fromEntries(
      [...lines].map(([, name, value]) => [name, value!.trim().replace(/^(["'])(.*)\1$/, "$2")]),
    )
  }
}

/** Returns a description for a text that has none: its first line that isn't a heading, or else its first heading. */
export function describeBody(body: string): string {
  const lines = body.split("\n").map(line => line.trim())
  const isHeading = (line: string) => /^#{1,6}\s/.test(line)
  const line = lines.find(line => line && line !== "---" && !isHeading(line))
  if (line) return line.replace(/^[-*] /, "")
  return lines.find(isHeading)?.replace(/^#+\s+/, "") ?? "No description available."
}
