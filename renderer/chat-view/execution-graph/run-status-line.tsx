import type { RunRecord } from "../../chat-state/types.ts"
import { cx } from "../../ui/cx.ts"
import type { RunStatus } from "./run-status.ts"

const tones = { neutral: "text-muted", ok: "text-ok", danger: "text-danger" }

interface RunStatusLineProps {
  status: RunStatus
  evidence?: RunRecord["completionEvidence"]
  onOpenEvidence?: (path: string) => void
}

export function RunStatusLine({ status, evidence = [], onOpenEvidence }: RunStatusLineProps) {
  const files = evidence.filter(({ kind }) => kind === "output_file_path")
  return (
    <div className="flex flex-wrap items-baseline gap-x-2 gap-y-0.5 pt-1 pl-2 wrap-anywhere">
      <span className={cx("font-medium", tones[status.tone])}>{status.label}</span>
      {status.detail && <span className="text-muted">{status.detail}</span>}
      {files.map(({ value }) =>
        onOpenEvidence ? (
          <button
            key={value}
            type="button"
            title={value}
            onClick={() => onOpenEvidence(value)}
            className="text-accent hover:underline"
          >
            {fileName(value)}
          </button>
        ) : (
          <span key={value} title={value} className="text-muted">
            {fileName(value)}
          </span>
        ),
      )}
    </div>
  )
}

const fileName = (path: string) => path.split(/[\\/]/).at(-1) || path
