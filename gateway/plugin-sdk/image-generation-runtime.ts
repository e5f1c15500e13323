import { configSchema } from "../config/schema.ts"
import { imageProviderId, requestImages } from "../features/images/request-images.ts"
import { agentFolders } from "../models/agent-folders.ts"
import { findModel, referencesIn } from "../models/resolve-model.ts"

const usualModel = "gpt-image-2"
const defaultTimeoutMs = 180_000

type Request = {
  /** The content of the configuration file. */
  cfg: unknown
  agentDir: string
  prompt: string
  /** "provider/model". Replaces the configured model. */
  modelOverride?: string
  count?: number
  size?: string
  timeoutMs?: number
}

/** Generates images without a running gateway. Throws if that fails. */
export async function generateImage(request: Request) {
  const { cfg, agentDir, prompt, count, size, timeoutMs = defaultTimeoutMs } = request
  const config = configSchema.parse(cfg)
  const [configured] = referencesIn(config.agents?.defaults?.imageGenerationModel)
  const reference = request.modelOverride ?? configured
  if (!reference) throw new Error("No model for pictures is set")
  const settings = findModel(reference, config, agentDir)
  const folders = () => [...new Set([agentDir, ...agentFolders(config)])]
  const images = await requestImages(settings, { prompt, count, size }, { timeoutMs, folders })
  const { provider, id: model } = settings
  return {
    images: images.map(({ bytes: buffer, mimeType, revisedPrompt }) => ({
      buffer,
      mimeType,
      revisedPrompt,
    })),
    provider,
    model,
    attempts: [{ provider, model }],
    ignoredOverrides: [],
  }
}

/** Returns the image service that the settings can name, whether it is configured or not. */
export function listRuntimeImageGenerationProviders({ config }: { config: unknown }) {
  const { models } = configSchema.parse(config)
  const ids = models?.providers?.[imageProviderId]?.models?.map(({ id }) => id) ?? []
  return [
    {
      id: imageProviderId,
      label: "OpenAI-compatible service",
      defaultModel: usualModel,
      models: ids.length ? ids : [usualModel],
    },
  ]
}
