/** How a transcript mentions an image that is generated in the background, and how these texts are parsed. */

export const imageTool = "image_generate"

/** Returns the session key that an image's messages name as their source. There is no such session. */
export const sourceOf = (taskId: string) => `${imageTool}:${taskId}`
export const taskOfSource = (source: string) => source.slice(imageTool.length + 1)

export const orderText = (taskId: string) => `Background task started for image generation (${taskId})`
export const taskOfOrder = (text: string) =>
  /^Background task started for image generation \((.+)\)$/.exec(text)?.[1]

const media = "MEDIA:"

export const deliveryText = (path: string) => `Generated image is ready.\n${media}${path}`

/** Splits a delivery into its text and the paths of its files. */
export function readDelivery(text: string): { text: string; mediaUrls: string[] } {
  const lines = text.split("\n")
  const isMedia = (line: string) => line.startsWith(media)
  return {
    text: lines.filter(line => !isMedia(line)).join("\n"),
    mediaUrls: lines.filter(isMedia).map(line => line.slice(media.length)),
  }
}
