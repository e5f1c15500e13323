import { z } from "zod"

const text = z.string().optional().catch(undefined)
const number = z.number().optional().catch(undefined)
const flag = z.boolean().optional().catch(undefined)
const texts = z.array(z.string()).optional().catch(undefined)

/** A list that drops its invalid elements. */
const list = <T extends z.ZodType>(element: T) =>
  z
    .array(element.nullable().catch(null))
    .transform(all => all.filter(one => one !== null) as z.output<T>[])
    .optional()
    .catch(undefined)

const part = <T extends z.ZodRawShape>(shape: T) => z.looseObject(shape).optional().catch(undefined)

/** A record whose invalid values become undefined. */
const entries = <T extends z.ZodRawShape>(shape: T) =>
  z.record(z.string(), part(shape)).optional().catch(undefined)

const modelChoice = z
  .union([z.string(), z.looseObject({ primary: text, fallbacks: texts, timeoutMs: number })])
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
  /** Dollars per million tokens. */
  cost: part({ input: number, output: number, cacheRead: number, cacheWrite: number }),
})

const providerEntrySchema = z.looseObject({
  /** The user's name for the provider. Its key in the settings can be a generated id. */
  name: text,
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

/** Plug-in folders, either as a list or as {"paths": […]}. */
const folders = z
  .union([z.array(z.string()), z.looseObject({ paths: z.array(z.string()) }).transform(({ paths }) => paths)])
  .optional()
  .catch(undefined)

/** A list in place of the whole section contains plug-in folders. */
const pluginsSchema = z.preprocess(
  value => (Array.isArray(value) ? { load: value } : value),
  part({ enabled: flag, allow: texts, load: folders, entries: entries({ enabled: flag, config: part({}) }) }),
)

/**
 * The part of the configuration that the gateway reads. Users and the application write the file as well, so a value of
 * the wrong type counts as undefined, and unknown keys are kept.
 */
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
      imageGenerationModel: modelChoice,
    }),
    list: list(agentSchema),
  }),
  models: part({
    providers: z
      .record(z.string(), providerEntrySchema.optional().catch(undefined))
      .optional()
      .catch(undefined),
  }),
  bindings: list(
    z.looseObject({ agentId: z.string(), match: z.looseObject({ channel: z.string(), accountId: text }) }),
  ),
  /** By the gateway's id of the channel. Each channel reads its own fields. */
  channels: entries({
    enabled: flag,
    defaultAccount: text,
    accounts: entries({ enabled: flag, name: text }),
  }),
  plugins: pluginsSchema,
  skills: part({
    entries: entries({ enabled: flag, env: z.record(z.string(), z.string()).optional().catch(undefined) }),
  }),
  session: part({ idleMinutes: number }),
  tools: part({ exec: part({ security: text, ask: text }) }),
  diagnostics: part({ stuckSessionWarnMs: number, stuckSessionAbortMs: number }),
})

export type Config = z.output<typeof configSchema>
export type ProviderEntry = z.output<typeof providerEntrySchema>
export type ModelEntry = z.output<typeof modelEntrySchema>
export type ModelChoice = NonNullable<z.output<typeof modelChoice>>
