/*
 * Makes a single image to show whether the configured model works for an agent. The agent, the
 * model and the credentials are checked first, and a problem there rejects. After that the
 * gateway's runtime generates the image, the media store keeps it, and errors are returned
 * together with the command and the duration.
 */
import type { GeneratedImageFile, ImageGenerationTest, MediaActions } from "../../../../common/host/media.ts"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { messageOf } from "../../../core/text-of.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { loadGatewayModule } from "../../../gateway/config/gateway-modules.ts"
import { valueAt } from "../../../gateway/config/object-path.ts"
import { expandHomePath } from "../../../gateway/config/paths.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { hasCredentials } from "./has-credentials.ts"
import { providerOf, readModelChoice, trimmedOrNull } from "./model-choice.ts"

/**
 * Upper limit for the timeout, and also the value used if none is configured.
 */
const maxTimeoutMs = 90_000
const defaultPrompt = "A small red circle on a white background, minimal flat illustration."

/** Generates one image with the chosen model, and with the key of one agent. */
export async function testImageGeneration(
  payload?: Parameters<MediaActions["testImageGeneration"]>[0],
): Promise<ImageGenerationTest> {
  const wanted = isPlainObject(payload) ? payload : {}
  const { agents, defaultAgentId } = await getAgentsSnapshot()
  // Blank text counts as not given, for the agent as well as for the model and the prompt below.
  const agentId = trimmedOrNull(wanted.agentId) ?? defaultAgentId
  const agent = agents.find(({ id }) => id === agentId)
  if (!agent) throw new Error(`Agent "${agentId}" not found`)

  const config = await readGatewayConfig()
  const choice = readModelChoice(valueAt(config, "agents.defaults.imageGenerationModel"))
  // A requested model takes precedence over the saved one and is used for this call without being
  // saved.
  const model = trimmedOrNull(wanted.model) ?? choice.primary
  if (!model) throw new Error("No image generation model configured. Set a primary model first.")
  const provider = providerOf(model)
  if (!provider) throw new Error("Invalid image model ref")
  // Checks the agent that was asked for, not the default one, since credentials are stored per
  // agent.
  if (!(await hasCredentials(agentId, provider))) {
    throw new Error(
      `Agent "${agent.name}" is not authenticated for image provider "${provider}". Add an API key or OAuth for this provider.`,
    )
  }

  const agentDir = expandHomePath(agent.agentDir)
  const command = `runtime:generateImage model=${model} agentDir=${agentDir}`
  const start = performance.now()
  // A function, so that the duration is measured when the result is built, on success and on
  // failure alike.
  const summary = () => ({ agentId, command, durationMs: performance.now() - start })
  // From here on errors become part of the result, including a failure to load the runtime or to
  // store an image.
  try {
    const { generateImage } = await loadGatewayModule("image-generation-runtime")
    // The saved timeout is capped: 45_000 stays, 120_000 becomes 90_000, and null becomes 90_000
    // too.
    const made = await generateImage({
      cfg: config,
      agentDir,
      prompt: trimmedOrNull(wanted.prompt) ?? defaultPrompt,
      modelOverride: model,
      count: 1,
      size: "1024x1024",
      timeoutMs: Math.min(choice.timeoutMs ?? maxTimeoutMs, maxTimeoutMs),
    })
    // The index that map passes becomes the outputIndex. If one image can't be stored, the whole
    // test counts as failed.
    const outputs = await Promise.all(made.images.map(storeImage))
    // Reports the provider and model that the runtime returned, which hide the requested provider
    // inside this block.
    const { provider, model: id, attempts, ignoredOverrides } = made
    const result = { provider, model: id, attempts, outputs, ignoredOverrides }
    const kind = { ok: true, capability: "image.generate", transport: "local" } as const
    return { success: true, ...summary(), result: { ...kind, ...result } }
  } catch (error) {
    return { success: false, ...summary(), error: messageOf(error) }
  }
}

interface Image {
  buffer: Buffer
  mimeType: string
  fileName?: string
  revisedPrompt?: string
}

async function storeImage(
  { buffer, mimeType, fileName, revisedPrompt }: Image,
  outputIndex: number,
): Promise<GeneratedImageFile> {
  const { saveMediaBuffer } = await loadGatewayModule("media-store")
  const { getImageMetadata } = await loadGatewayModule("media-runtime")
  const saved = await saveMediaBuffer(buffer, mimeType, "generated", Number.MAX_SAFE_INTEGER, fileName)
  // The dimensions are optional: if they can't be read, spreading undefined adds nothing, and the
  // stored image is still returned.
  const size = await getImageMetadata(buffer).catch(() => undefined)
  return {
    path: saved.path,
    mimeType: saved.contentType,
    size: saved.size,
    ...size,
    revisedPrompt,
    outputIndex,
  }
}
