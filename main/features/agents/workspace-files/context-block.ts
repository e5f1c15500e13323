const begin = "<!-- tessro:begin -->"
const end = "<!-- tessro:end -->"

/** Matches from a begin marker to the next end marker, with no other begin marker in between. */
const block = new RegExp(`${begin}(?:(?!${begin})[^])*?${end}`)

/** Inserts the application's lines into a text. They replace the earlier ones, or are appended. */
export function mergeContextBlock(text: string, context: string): string {
  const lines = `${begin}\n${context.trim()}\n${end}`
  return block.test(text) ? text.replace(block, () => lines) : `${text.trimEnd()}\n\n${lines}\n`
}

/** Whether a text consists only of the application's lines. */
export const isOnlyContextBlock = (text: string) => block.test(text) && !text.replace(block, "").trim()
