/*
 * Renders an agent's text as Markdown, with its own links and images in place of the base ones.
 * Images go through the card that asks for consent, and each keeps its own preview state.
 */
import type { Components } from "react-markdown"
import { isLocalMediaUrl } from "../../chat-state/message-text/media-references.ts"
import { baseElements } from "../../chat-view/markdown/base-elements.tsx"
import { MarkdownView, type MarkdownViewProps } from "../../chat-view/markdown/markdown-view.tsx"
import { cx } from "../../ui/cx.ts"
import { MarkdownImageCard } from "../media/image-cards.tsx"
import { usePreview } from "./use-preview.tsx"
import "./assistant-markdown.css"

function NamedImage({ src, alt }: { src?: string; alt?: string }) {
  const { open, preview } = usePreview()
  // Stays below the hook, which React must see on every render.
  if (!src || isLocalMediaUrl(src)) return null
  return (
    <>
      <MarkdownImageCard src={src} alt={alt} onPreview={media => open({ kind: "image", media })} />
      {preview}
    </>
  )
}

/**
 * Defined once, outside the components: new functions on each render would be new component types
 * to React, which would remount the images and close an open preview.
 */
const elements: Components = {
  ...baseElements,
  // Other targets leave only their text: "docs/a.md" has no scheme and doesn't become a link.
  a: ({ href = "", children }) =>
    /^(?:https?|mailto):/i.test(href) ? (
      <a href={href} title={href} target="_blank" rel="noopener noreferrer">
        {children}
      </a>
    ) : (
      children
    ),
  img: ({ src, alt }) => <NamedImage src={src} alt={alt} />,
}

interface AssistantMarkdownProps extends Omit<MarkdownViewProps, "elements"> {
  isStreaming: boolean
}

/** A reply, or a piece of one. While it is being written, a cursor blinks behind its last word. */
export const AssistantMarkdown = ({
  isStreaming,
  isGrowing = isStreaming,
  ...text
}: AssistantMarkdownProps) => (
  <div className={cx(isStreaming && "is-written")}>
    <MarkdownView {...text} elements={elements} isGrowing={isGrowing} />
  </div>
)
