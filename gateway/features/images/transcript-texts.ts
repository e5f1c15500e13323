/** What a transcript says of a picture that is made in the background, and how it is read again. */

export const imageTool = "image_generate"

/** The "session" from which the picture comes. */
export const sourceOf = (taskId: string) => `${imageTool}:${taskId}`
export const taskOfSource = (source: string) => source.slice(imageTool.length + 1)

export const orderText = (taskId: string) => `Background task started for image generation (${taskId})`
export const taskOfOrder = (text: string) =>
  /^Background task started for image generation \((.+)\)$/.exec(text)?.[1]

const media = "MEDIA:"

export const deliveryText = (path: string) => `Generated image is ready.\n${media}${path}`

/** The words of it apart from the files. */
export function readDelivery(text: string): { text: string; mediaUrls: string[] } {
  const lines = text.split("\n")
  const isMedia = (line: string) => line.startsWith(media)
  return {
    text: lines.filter(line => !isMedia(line)).join("\n"),
    mediaUrls: lines.filter(isMedia).map(line => line.slice(media.length)),
  }
}
