/** A model's capabilities, as the gateway's configuration names them. */
export interface ModelAbilities {
  reasoning: boolean
  input: ("text" | "image")[]
  contextWindow: number
  maxInputTokens?: number
  maxTokens: number
}

const million = 1_000_000

const deepSeek = (name: string) => ({
  name,
  reasoning: false,
  input: ["text" as const],
  contextWindow: million,
  maxTokens: 384_000,
})

const withImages = (name: string) => ({
  name,
  reasoning: true,
  input: ["text" as const, "image" as const],
  contextWindow: million,
  maxTokens: 128_000,
})

/** By the model's id in lower case, regardless of its provider. */
const knownModels: Record<string, ModelAbilities & { name: string }> = {
  "deepseek-v4-flash": deepSeek("DeepSeek V4 Flash"),
  "deepseek-v4-pro": deepSeek("DeepSeek V4 Pro"),
  "gpt-5.5": withImages("GPT-5.5"),
  "claude-opus-4-7": withImages("Claude Opus 4.7"),
}

/** Ark's model ids are those of the user's own endpoints, which don't reveal the model. */
const anyArkModel: ModelAbilities = {
  reasoning: true,
  input: ["text"],
  contextWindow: 256_000,
  maxInputTokens: 224_000,
  maxTokens: 32_000,
}

export function abilitiesOf(modelId: string, vendorId: string): Partial<ModelAbilities & { name: string }> {
  const id = modelId.toLowerCase()
  if (Object.hasOwn(knownModels, id)) return knownModels[id]!
  return vendorId === "ark" ? anyArkModel : {}
}
