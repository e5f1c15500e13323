/** The gateway makes each picture in a task of its own, whose session has this name and the task's id. */

const trimmed = (text: unknown) => (typeof text === "string" ? text.trim() : "")

const id = "([\\da-f-]{36})"

const start = new RegExp(`Background task started for image generation \\(${id}\\)`, "i")

export const startedTaskId = (text: string): string | undefined => start.exec(text)?.[1]

const key = new RegExp(`(?:^|:)image_generate:${id}(?=:|$)`, "i")
const sessionKey = new RegExp(`^image_generate:${id}(?=:|$)`, "i")

export const imageTaskIdFromKey = (text: unknown): string | undefined => key.exec(trimmed(text))?.[1]

export const imageTaskIdFromSessionKey = (text: unknown): string | undefined =>
  sessionKey.exec(trimmed(text))?.[1]
