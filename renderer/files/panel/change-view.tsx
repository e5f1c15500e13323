import { useRef } from "react"
import { useTranslation } from "react-i18next"
import type { TurnFileDiff } from "../../acp/timeline/file-activity/turn-diffs.ts"
import { useHasBeenInView } from "../../ui/use-has-been-in-view.ts"
import { CodeDiffViewer } from "../editor/code-diff-viewer.tsx"

export const changeElementId = ({ sequence }: TurnFileDiff) => `acp-change-activity-${sequence}`

/** Shows what one turn has changed in a file. */
export function ChangeView({ path, change }: { path: string; change: TurnFileDiff }) {
  const { t } = useTranslation("chat")
  const { diff } = change
  return (
    <div id={changeElementId(change)} className="border-line border-t">
      {diff ? (
        <DiffBox path={path} original={diff.oldText} modified={diff.newText} isWhole={diff.isWhole} />
      ) : (
        <p className="px-3 py-2.5 text-[12px] text-muted">{t("filePreview.diff.unavailable")}</p>
      )}
    </div>
  )
}

interface DiffBoxProps {
  path: string
  original: string
  modified: string
  isWhole: boolean
}

/** Reserves the height of a diff. The editor is only created when the box comes close to the view. */
function DiffBox({ path, ...texts }: DiffBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const wasSeen = useHasBeenInView(box)
  return (
    <div ref={box} className="h-[256px]">
      {wasSeen && <CodeDiffViewer filePath={path} {...texts} />}
    </div>
  )
}
