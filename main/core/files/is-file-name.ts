/** Whether a text that becomes part of a path can't lead to another folder (path traversal). True for an empty text. */
export const isFileName = (text: string) => !/[/\\]/.test(text) && text !== "." && text !== ".."
