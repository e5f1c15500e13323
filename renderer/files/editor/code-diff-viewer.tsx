import { cx } from "../../ui/cx.ts"
import { lazyComponent } from "../lazy-load.tsx"

interface CodeDiffViewerProps {
  /** Determines the language for the syntax highlighting. */
  filePath: string
  /** Null if the file is new. */
  original: string | null
  modified: string
  /** Whether the texts are the whole file. Passages get no line numbers, since their place in the file is unknown. */
  isWhole: boolean
  className?: string
}

const DiffEditor = lazyComponent(() => import("./diff-editor.tsx"))

/** Shows two texts side by side. The editor's code is loaded on first use. */
export const CodeDiffViewer = ({ className, original, ...props }: CodeDiffViewerProps) => (
  <div className={cx("tessro-diff-editor h-full", className)}>
    <DiffEditor {...props} original={original ?? ""} />
  </div>
)
