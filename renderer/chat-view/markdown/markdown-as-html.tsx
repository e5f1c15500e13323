import { flushSync } from "react-dom"
import { createRoot } from "react-dom/client"
import type { Components } from "react-markdown"
import { leaveOutLook } from "../../ui/copy-selection.ts"
import { baseElements } from "./elements.tsx"
import { MarkdownText } from "./markdown-text.tsx"
import { answerPieces } from "./text-pieces.ts"

const elements: Components = {
  ...baseElements,
  // Whoever gets the text needs the addresses of the web, and has none of the user's files.
  a: ({ href = "", children }) =>
    /^(?:https?|mailto):/i.test(href) ? <a href={href}>{children}</a> : children,
  // It would be loaded from wherever it leads.
  img: ({ alt }) => alt,
}

/** An answer for letters and mails: there Markdown would show its asterisks and lines. */
export function markdownAsHtml(answer: string): string {
  const whole = document.createElement("div")
  const root = createRoot(whole)
  const pieces = answerPieces(answer).map(({ text, addresses }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other name.
    <MarkdownText key={index} text={text} addresses={addresses} elements={elements} keepsLines />
  ))
  flushSync(() => root.render(pieces))
  leaveOutLook(whole)
  const html = whole.innerHTML
  root.unmount()
  return html
}
