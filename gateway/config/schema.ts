import { z } from "zod"

/**
 * What this program reads of the configuration. The file is also written by people and by the application, so
 * a value of the wrong kind counts as not given, and keys that are not known here are left alone.
 */
const text = z.string().optional().catch(undefined)
const number = z.number().optional().catch(undefined)
const flag = z.boolean().optional().catch(undefined)
const texts = z.array(z.string()).optional().catch(undefined)

/** A list without the elements that make no sense. */
const list = <T extends z.ZodType>(element: T) =>
  z
    .array(element.nullable().catch(null))
    .transform(all => all.filter(one => one !== null) as z.output<T>[])
    .optional()
    .catch(undefined)

const part = <T extends z.ZodRawShape>(shape: T) => z.looseObject(shape).optional().catch(undefined)

const modelChoice = z
  .union([z.string(), z.looseObject({ primary: text, fallbacks: texts })])
  .optional()
  .catch(undefined)

const modelEntrySchema = z.looseObject({
  id: z.string(),
  name: text,
  input: texts,
  reasoning: flag,
  contextWindow: number,
  maxInputTokens: number,
  maxTokens: number,
  cost: part({ input: number, output: number, cacheRead: number, cacheWrite: number }),
})

const providerEntrySchema = z.looseObject({
  baseUrl: text,
  api: text,
  models: list(modelEntrySchema),
  apiKey: text,
  headers: z.record(z.string(), z.string()).optional().catch(undefined),
  authHeader: flag,
  maxTokens: number,
  request: part({ timeoutSeconds: number, allowPrivateNetwork: flag }),
})

const agentSchema = z.looseObject({
  id: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9_-]*$/),
  name: text,
  default: flag,
  workspace: text,
  agentDir: text,
  model: modelChoice,
})

export const configSchema = z.looseObject({
  gateway: part({
    auth: part({ token: text }),
    controlUi: part({ allowedOrigins: texts }),
  }),
  agents: part({
    defaults: part({
      model: modelChoice,
      workspace: text,
      maxConcurrent: number,
      compaction: part({}),
    }),
    list: list(agentSchema),
  }),
  models: part({
    providers: z
      .record(z.string(), providerEntrySchema.optional().catch(undefined))
      .optional()
      .catch(undefined),
  }),
  tools: part({ exec: part({ security: text, ask: text }) }),
  diagnostics: part({ stuckSessionWarnMs: number, stuckSessionAbortMs: number }),
})

export type Config = z.output<typeof configSchema>
export type ProviderEntry = z.output<typeof providerEntrySchema>
export type ModelEntry = z.output<typeof modelEntrySchema>
export type ModelChoice = NonNullable<z.output<typeof modelChoice>>
