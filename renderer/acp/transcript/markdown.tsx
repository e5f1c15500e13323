import type { Components, ExtraProps } from "react-markdown"
import { baseElements } from "../../chat-view/markdown/base-elements.tsx"
import { ImageView } from "../../chat-view/markdown/image-view.tsx"
import { MarkdownView, type MarkdownViewProps } from "../../chat-view/markdown/markdown-view.tsx"
import { imageTypeOf } from "../../chat-view/media/image-name.ts"
import { fileUrlToPath } from "../../core/file-urls.ts"
import { AcpGeneratedImagePart } from "../files/image-part.tsx"

type Cell = ExtraProps["node"]
type CellPart = NonNullable<Cell>["children"][number]

function textOf(node: Cell | CellPart): string {
  if (node?.type === "text") return node.value
  if (node?.type !== "element") return ""
  // An image needs as much room as words.
  return node.tagName === "img" ? "image" : node.children.map(textOf).join("")
}

const elements: Components = {
  ...baseElements,
  // A link shows only its text, since nothing here opens a URL. It is up to the agent to write out where it leads.
  a: ({ children }) => children,
  // A column of numbers leaves its room to those with sentences.
  td: ({ node, ...cell }) => (
    <td {...cell} className={/^\P{L}{0,12}$/u.test(textOf(node)) ? "min-w-0 whitespace-nowrap" : undefined} />
  ),
  img: ({ src, alt }) =>
    typeof src === "string" && fileUrlToPath(src) ? (
      <AcpGeneratedImagePart part={{ kind: "image", source: src, alt, mimeType: imageTypeOf(src) }} />
    ) : (
      <ImageView source={src} alt={alt} />
    ),
}

export type MarkdownProps = Omit<MarkdownViewProps, "elements">

export const AcpMarkdown = (text: MarkdownProps) => <MarkdownView {...text} elements={elements} />
