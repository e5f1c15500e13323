import { onDemand } from "../lazy-load.tsx"
import { Loading } from "../preview/loading.tsx"

export interface CodeViewerProps {
  /** Tells the language. */
  filePath: string
  value: string
  /** Receives the whole text, with the line ends that it came with. */
  onChange?: (text: string) => void
  readOnly?: boolean
  className?: string
}

const TextEditor = onDemand(() => import("./text-editor.tsx"), <Loading />)

/** A text with line numbers and colours, to read or to edit. The editor loads with the first one that is shown. */
export const CodeViewer = ({ className = "h-full", ...props }: CodeViewerProps) => (
  <div className={className}>
    <TextEditor {...props} />
  </div>
)
