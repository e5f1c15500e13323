import { imageSize } from "image-size"
import type { Sent } from "../socket.ts"

export type Refusals = (body: Sent, url: string) => Generator<string, void>

export const isToolName = (name: string) => /^[a-zA-Z0-9_-]{1,64}$/.test(name)

/** The type that a picture really has. */
export function typeOf(base64: string): string {
  try {
    const { type } = imageSize(Buffer.from(base64, "base64"))
    return `image/${type === "jpg" ? "jpeg" : type}`
  } catch {
    return "no image"
  }
}

/** Whether a picture in an address is what it is called. */
export function isPicture(address: string): boolean {
  const [, type, data = ""] = /^data:(.*?);base64,(.*)/s.exec(address) ?? []
  return type === typeOf(data)
}
