/* How a transcript mentions an image that is generated in the background, and how these texts are parsed. */

export const imageTool = "image_generate"

/** Returns the session key that an image's messages name as their source. There is no such session. */
export const sourceOf = (orderId: string) => `${imageTool}:${orderId}`
export const orderIdOfSource = (source: string) => source.slice(imageTool.length + 1)

/** Returns the tool's result in the chat that has ordered an image. */
export const orderText = (orderId: string) => `Background task started for image generation (${orderId})`
/** Returns the order's id if a text is an `orderText`. */
export const orderIdIn = (text: string) =>
  /^Background task started for image generation \((.+)\)$/.exec(text)?.[1]

const media = "MEDIA:"

/** Returns the text of the message that brings a finished image. */
export const deliveryText = (path: string) => `Generated image is ready.\n${media}${path}`

/** Splits a delivery into its text and the paths of its files. */
export function parseDelivery(text: string): { text: string; mediaUrls: string[] } {
  const lines = text.split("\n")
  const isMedia = (line: string) => line.startsWith(media)
  return {
    text: lines.filter(line => !isMedia(line)).join("\n"),
    mediaUrls: lines.filter(isMedia).map(line => line.slice(media.length)),
  }
}
