import { flushSync } from "react-dom"
import { createRoot } from "react-dom/client"
import type { Components } from "react-markdown"
import { simplifyHtml } from "../../ui/copy-selection.ts"
import { baseElements } from "./base-elements.tsx"
import { MarkdownText } from "./markdown-text.tsx"
import { replyPieces } from "./text-pieces.ts"

const elements: Components = {
  ...baseElements,
  // Only links to the web are kept: whoever gets the text has none of the user's files.
  a: ({ href = "", children }) =>
    /^(?:https?|mailto):/i.test(href) ? <a href={href}>{children}</a> : children,
  // An image would be loaded from its URL, wherever that leads, so only its text is kept.
  img: ({ alt }) => alt,
}

/** Returns a reply as HTML, to be pasted into letters and emails. These would show Markdown's asterisks and lines. */
export function markdownAsHtml(reply: string): string {
  const drawn = document.createElement("div")
  const root = createRoot(drawn)
  const pieces = replyPieces(reply).map(({ text, linkDefinitions }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other name.
    <MarkdownText key={index} text={text} linkDefinitions={linkDefinitions} elements={elements} keepsLines />
  ))
  flushSync(() => root.render(pieces))
  // Uses a copy, since `simplifyHtml` also removes elements: React fails to unmount if one of its own is missing.
  const whole = drawn.cloneNode(true) as Element
  root.unmount()
  simplifyHtml(whole)
  return whole.innerHTML
}
