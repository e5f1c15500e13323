import { imageSize } from "image-size"
import type { Sent } from "../socket.ts"

export type Refusals = (body: Sent, url: string) => Generator<string, void>

export const isToolName = (name: string) => /^[a-zA-Z0-9_-]{1,64}$/.test(name)

/** Detects an image's media type from its content. */
export function typeOf(base64: string): string {
  try {
    const { type } = imageSize(Buffer.from(base64, "base64"))
    return `image/${type === "jpg" ? "jpeg" : type}`
  } catch {
    return "no image"
  }
}

/** Whether the image in a data URL has the media type that the URL claims. */
export function isImage(address: string): boolean {
  const [, type, data = ""] = /^data:(.*?);base64,(.*)/s.exec(address) ?? []
  return type === typeOf(data)
}
