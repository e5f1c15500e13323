import { z } from "zod"
import { knownFeatures } from "../features/registry.ts"
import type { ToolDeclaration } from "../models/model.ts"
import type { RunOrigin } from "../protocol/run-events.ts"
import { applyPatch } from "./apply-patch.ts"
import { edit } from "./edit.ts"
import { exec } from "./exec.ts"
import { list } from "./list.ts"
import { plan } from "./plan.ts"
import { read } from "./read.ts"
import { search } from "./search.ts"
import type { Tool } from "./tool.ts"
import { write } from "./write.ts"

const builtInTools: Tool[] = [read, list, search, write, edit, applyPatch, exec, plan]

const allTools = () => [...builtInTools, ...knownFeatures().flatMap(feature => feature.tools ?? [])]

export const findTool = (name: string) => allTools().find(tool => tool.name === name)

const offeredTools = (origin: RunOrigin) =>
  allTools().filter(
    ({ origins, isOffered }) => origins?.includes(origin) !== false && isOffered?.() !== false,
  )

export const toolNames = (origin: RunOrigin) => offeredTools(origin).map(tool => tool.name)

/**
 * Returns the declarations of the tools for runs of this origin. Kept short: each request contains them, and some
 * models have small context windows.
 */
export function toolDeclarations(origin: RunOrigin): ToolDeclaration[] {
  return offeredTools(origin).map(({ name, description, input }) => {
    if (!schemas.has(input)) schemas.set(input, schemaOf(input))
    return { name, description, inputSchema: schemas.get(input)! }
  })
}

/** The JSON schemas, by the tools' inputs. Cached, since each step of a run needs all of them. */
const schemas = new Map<z.ZodType, ToolDeclaration["inputSchema"]>()

function schemaOf(input: z.ZodType): ToolDeclaration["inputSchema"] {
  const { $schema, ...schema } = z.toJSONSchema(input, { io: "input", override: simplify })
  return schema
}

/** Some services reject every request with a tool that has one of these: llama.cpp, and services in front of Gemini. */
const rejectedKeywords = ["pattern", "maxLength", "exclusiveMinimum"]

/** Removes keywords that a model doesn't need. The arguments of its calls are checked all the same. */
function simplify({ jsonSchema }: { jsonSchema: Record<string, unknown> }) {
  for (const keyword of rejectedKeywords) delete jsonSchema[keyword]
  // Zod adds this to each integer.
  if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum
}
