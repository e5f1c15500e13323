import { lazyComponent } from "../lazy-load.tsx"
import { Loading } from "../preview/loading.tsx"

export interface CodeViewerProps {
  /** Determines the language for the syntax highlighting. */
  filePath: string
  value: string
  /** Called with the whole text, which keeps its kind of line ends. */
  onChange?: (text: string) => void
  readOnly?: boolean
  className?: string
}

const TextEditor = lazyComponent(() => import("./text-editor.tsx"), <Loading />)

/**
 * Shows a text with line numbers and syntax highlighting, to read or edit. The editor's code is loaded on first use.
 */
export const CodeViewer = ({ className = "h-full", ...props }: CodeViewerProps) => (
  <div className={className}>
    <TextEditor {...props} />
  </div>
)
