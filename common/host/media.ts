export interface MediaActions {
  thumbnails(payload: unknown): unknown
  saveImage(payload: unknown): unknown
  imageGenerationSettings(): unknown
  saveImageGenerationSettings(payload: unknown): unknown
  imageGenerationProviders(): unknown
  testImageGeneration(payload: unknown): unknown
}
