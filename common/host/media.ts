import type { AttachmentFileRef } from "../file-refs.ts"

/** What a small picture is asked of. The answer stands under `key`, `filePath` or `gatewayUrl`. */
export type ThumbnailRequest = { mimeType?: string } & (
  | {
      attachmentFileRef: AttachmentFileRef
      /** The attachment's identity. */
      key: string
    }
  | { filePath: string }
  /** The gateway's address of a file that it sent. */
  | { gatewayUrl: string }
)

export interface Thumbnail {
  /** A data URL; null for what can't be drawn. */
  preview: string | null
  /** In bytes; 0 when unknown. */
  fileSize: number
}

/** The picture comes from the first of `filePath`, `base64` and `url` that is given. */
export interface SaveImageRequest {
  filePath?: string
  base64?: string
  url?: string
  mimeType?: string
  defaultFileName?: string
}

/** Without an `error` the user has cancelled. */
export type SaveImageResult = { success: true; savedPath: string } | { success: false; error?: string }

export interface ImageGenerationModel {
  /** "provider/model" */
  primary: string | null
  fallbacks: string[]
  timeoutMs: number | null
}

export interface ImageGenerationAgent {
  id: string
  name: string
  isDefault: boolean
  /** Of the chosen model. */
  provider: string | null
  /** The agent can sign in there. */
  configured: boolean
}

export interface ImageGenerationSettings {
  config: ImageGenerationModel
  /** The gateway may turn to other media providers by itself. */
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

/** What is absent stays as it is. */
export interface SaveImageGenerationSettings {
  openAiRelayEnabled?: boolean
  openAiRelayBaseUrl?: string
  openAiRelayApiKey?: string
  openAiRelayModel?: string
  /** Null removes the limit. */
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
