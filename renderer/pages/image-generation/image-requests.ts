/*
 * Wraps the host's calls for the image settings and for test images. Answers to loading and saving
 * pass through `requireSuccess`, whereas a test's answer is returned as it is, so its caller has
 * to check `success`.
 */
import type { ImageGenerationTest, SaveImageGenerationSettings } from "../../../common/host/media.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { requireSuccess } from "../../core/stores/require-success.ts"

/** Milliseconds. Usually the main process ends a test first, after at most 90 s. */
const testTimeoutMs = 100_000

export const loadImageGenerationSettings = async () =>
  requireSuccess(await hostApi.media.imageGenerationSettings(), "Failed to load image generation settings")

export const saveImageGenerationSettings = async (payload: SaveImageGenerationSettings) =>
  requireSuccess(
    await hostApi.media.saveImageGenerationSettings(payload),
    "Failed to save image generation settings",
  )

export async function testImageGenerationWithTimeout(
  agentId: string,
  prompt: string,
): Promise<ImageGenerationTest> {
  // `tooLate` can only reject, so the race ends with the host's outcome or with this error.
  const { promise: tooLate, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(() => {
    reject(new Error("Image generation test timed out. Try again or lower the timeout in settings."))
  }, testTimeoutMs)
  try {
    // The `await` keeps `finally` from clearing the timer before the race is over. A timeout
    // doesn't cancel the host's request; its late answer is just ignored.
    return await Promise.race([hostApi.media.testImageGeneration({ agentId, prompt }), tooLate])
  } finally {
    clearTimeout(timer)
  }
}

/** Returns the path of the image that a test has generated. */
export const firstOutputPath = (test: ImageGenerationTest) =>
  test.success ? test.result.outputs[0]?.path.trim() : undefined
