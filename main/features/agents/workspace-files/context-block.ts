const begin = "<!-- tessro:begin -->"
const end = "<!-- tessro:end -->"

/** From a begin to the end behind it, with no other begin between. */
const block = new RegExp(`${begin}(?:(?!${begin})[^])*?${end}`)

/** Puts the application's lines into a text, in place of the older ones or at its end. */
export function mergeContextBlock(text: string, context: string): string {
  const lines = `${begin}\n${context.trim()}\n${end}`
  return block.test(text) ? text.replace(block, () => lines) : `${text.trimEnd()}\n\n${lines}\n`
}

/** Whether a text has nothing but the application's lines. */
export const isOnlyContextBlock = (text: string) => block.test(text) && !text.replace(block, "").trim()
