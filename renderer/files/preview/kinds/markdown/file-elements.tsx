import { createContext, useContext } from "react"
import type { Components } from "react-markdown"
import { baseElements } from "../../../../chat-view/markdown/base-elements.tsx"
import { ImageView } from "../../../../chat-view/markdown/image-view.tsx"
import { resolveUrl } from "../../../html-url.ts"

/** The "file:" URL of the Markdown file, which resolves the relative URLs of its images. A new URL reads them again. */
export const MarkdownFileUrl = createContext<string | undefined>(undefined)

function NearbyImage({ source = "", alt }: { source?: string; alt?: string }) {
  const fileUrl = useContext(MarkdownFileUrl)
  return <ImageView version={fileUrl} source={resolveUrl(source, fileUrl)} alt={alt} />
}

/** In a file that the user has opened, web links work, unlike in a reply that `AcpMarkdown` shows. */
export const fileElements: Components = {
  ...baseElements,
  a: ({ href = "", children }) =>
    /^https?:/i.test(href) ? (
      <a href={href} title={href} target="_blank" rel="noreferrer">
        {children}
      </a>
    ) : (
      children
    ),
  img: ({ src, alt }) => <NearbyImage source={src} alt={alt} />,
}
