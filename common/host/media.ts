import type { AttachmentFileRef } from "../file-refs.ts"

/** The file to make a thumbnail of. The result has the key `key`, `filePath` or `gatewayUrl`. */
export type ThumbnailRequest = { mimeType?: string } & (
  | {
      attachmentFileRef: AttachmentFileRef
      /** The `identity` of the resolved attachment. */
      key: string
    }
  | { filePath: string }
  /** The gateway's URL of a file that it has sent. */
  | { gatewayUrl: string }
)

export interface Thumbnail {
  /** A data URL. Null if the file can't be shown as an image. */
  preview: string | null
  /** Bytes. 0 if unknown. */
  fileSize: number
}

/** The image, or a video or sound, is taken from the first of `filePath`, `base64` and `url` that is set. */
export interface SaveImageRequest {
  filePath?: string
  base64?: string
  url?: string
  mimeType?: string
  defaultFileName?: string
}

/** Without an `error`, the user has cancelled. */
export type SaveImageResult = { success: true; savedPath: string } | { success: false; error?: string }

export interface ImageGenerationModel {
  /** As "provider/model". */
  primary: string | null
  fallbacks: string[]
  timeoutMs: number | null
}

export interface ImageGenerationAgent {
  id: string
  name: string
  isDefault: boolean
  /** The provider of the configured image model. */
  provider: string | null
  /** Whether the agent has a key or a sign-in for `provider`. */
  configured: boolean
}

export interface ImageGenerationSettings {
  config: ImageGenerationModel
  /** Whether the gateway may automatically fall back to other image providers. */
  autoProviderFallback: boolean
  defaultAgentId: string
  agents: ImageGenerationAgent[]
  openAiRelay: {
    enabled: boolean
    baseUrl: string
    model: string
    providerKey: string | null
    apiKeyConfigured: boolean
  }
}

/**
 * Missing fields stay unchanged. The relay's URL, key and model are only saved together with `openAiRelayEnabled`. Any
 * save disables the fallbacks to other models and providers.
 */
export interface SaveImageGenerationSettings {
  openAiRelayEnabled?: boolean
  openAiRelayBaseUrl?: string
  openAiRelayApiKey?: string
  openAiRelayModel?: string
  /** Null removes the timeout. */
  timeoutMs?: number | null
}

export interface ImageGenerationProvider {
  available: true
  configured: boolean
  selected: boolean
  id: string
  label?: string
  defaultModel?: string
  models: string[]
}

export interface GeneratedImageFile {
  path: string
  mimeType: string
  size: number
  width?: number
  height?: number
  revisedPrompt?: string
  outputIndex: number
}

export type ImageGenerationTest = { agentId: string; command: string; durationMs: number } & (
  | {
      success: true
      result: {
        ok: true
        capability: "image.generate"
        transport: "local"
        provider: string
        model: string
        attempts: unknown
        outputs: GeneratedImageFile[]
        ignoredOverrides: unknown
      }
    }
  | { success: false; error: string }
)

export interface MediaActions {
  thumbnails(payload: { paths: ThumbnailRequest[] }): Record<string, Thumbnail>
  saveImage(payload: SaveImageRequest): SaveImageResult
  imageGenerationSettings(): { success: true } & ImageGenerationSettings
  saveImageGenerationSettings(
    payload: SaveImageGenerationSettings,
  ): { success: true } & ImageGenerationSettings
  imageGenerationProviders(): { success: true; providers: ImageGenerationProvider[] }
  testImageGeneration(payload: { agentId?: string; model?: string; prompt?: string }): ImageGenerationTest
}
