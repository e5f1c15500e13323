/** Finds fenced code blocks, including one that is still being written, and code within a line. */
const code = /(`{3,})[^`\n]*\n[\s\S]*?(?:^[ \t>]*\1`*[ \t]*$|(?![\s\S]))|(`+)[^`\n]*\2/gm

/** Applies `change` to a text in which "\uffff" stands for each piece of code. Unicode reserves it for such uses. */
export function outsideCode(text: string, change: (text: string) => string): string {
  const codes: string[] = []
  const marked = text.replaceAll("\uffff", "").replace(code, found => {
    codes.push(found)
    return "\uffff"
  })
  let index = 0
  return change(marked).replaceAll("\uffff", () => codes[index++]!)
}
