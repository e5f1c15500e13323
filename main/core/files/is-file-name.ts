/** Whether a text can be the name of a file or folder, and thus can't lead to another folder (path traversal). */
export const isFileName = (text: string) => /^[^/\\]+$/.test(text) && text !== "." && text !== ".."
