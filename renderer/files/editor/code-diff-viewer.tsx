import { cx } from "../../ui/cx.ts"
import { onDemand } from "../lazy-load.tsx"

interface CodeDiffViewerProps {
  /** Tells the language. */
  filePath: string
  /** Null for a file that wasn't there before. */
  original: string | null
  modified: string
  /** Passages have no line numbers: those of the file aren't known. */
  isWhole: boolean
  className?: string
}

const DiffEditor = onDemand(() => import("./diff-editor.tsx"))

/** Two texts side by side. The editor loads with the first one that is shown. */
export const CodeDiffViewer = ({ className, original, ...props }: CodeDiffViewerProps) => (
  <div className={cx("tessro-diff-editor h-full", className)}>
    <DiffEditor {...props} original={original ?? ""} />
  </div>
)
