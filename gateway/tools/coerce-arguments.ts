import { findTool } from "./index.ts"
import type { Tool } from "./tool.ts"

/**
 * Returns the name of the tool that a model means. gpt-oss and others add marks of their own: "functions.read",
 * "read<|channel|>commentary", "Read".
 */
export function resolveToolName(name: string): string {
  const plain = name
    .replace(/<\|.*/s, "")
    .replace(/^(functions|tools?|default_api)[.:]/, "")
    .trim()
    .toLowerCase()
  return !findTool(name) && findTool(plain) ? plain : name
}

/**
 * Converts the arguments of a call to the types that its tool takes. Small models put numbers and lists in quotes, or
 * omit the brackets of a list with one object, and repeat that however often they get the error. Valid arguments stay as
 * they are.
 */
export function coerceArguments(
  tool: Tool | undefined,
  given: Record<string, unknown>,
): Record<string, unknown> {
  const found = tool?.input.safeParse(given)
  if (!tool || !found || found.success) return given
  const input = structuredClone(given)
  for (const issue of found.error.issues) {
    if (issue.code !== "invalid_type" || issue.expected === "string") continue
    const path = issue.path as string[]
    const key = path.at(-1)!
    const parent = path.slice(0, -1).reduce<unknown>((value, name) => Object(value)[name], input)
    const owner = Object(parent) as Record<string, unknown>
    const value = parseIfJson(owner[key])
    if (value !== undefined) owner[key] = issue.expected === "array" ? [value].flat() : value
  }
  return tool.input.safeParse(input).success ? input : given
}

function parseIfJson(value: unknown): unknown {
  try {
    return typeof value === "string" ? JSON.parse(value) : value
  } catch {
    return undefined
  }
}
