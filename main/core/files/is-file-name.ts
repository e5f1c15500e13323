/** Whether a text that becomes part of a path is one name there, and leads nowhere else. */
export const isFileName = (text: string) => !/[/\\]/.test(text) && text !== "." && text !== ".."
