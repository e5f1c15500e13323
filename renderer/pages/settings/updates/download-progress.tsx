import { useTranslation } from "react-i18next"
import { formatAttachmentSize } from "../../../chat-view/file-size.ts"
import { useUpdatesStore } from "../../../core/stores/updates.ts"

export function DownloadProgress() {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const { status, progress } = useUpdatesStore()
  if (status !== "downloading" || !progress) return null
  const { transferred, total, percent, bytesPerSecond } = progress
  const complete = t("complete", { percent: Math.round(percent) })
  return (
    <div className="text-[12px] text-muted tabular-nums">
      <div className="flex justify-between">
        <span>{`${formatAttachmentSize(transferred)} / ${formatAttachmentSize(total)}`}</span>
        <span>{formatAttachmentSize(bytesPerSecond)}/s</span>
      </div>
      <div
        role="progressbar"
        aria-label={complete}
        aria-valuenow={Math.round(percent)}
        className="my-1.5 h-1.5 overflow-hidden rounded-full bg-hover"
      >
        <div
          className="h-full rounded-full bg-accent transition-[width]"
          style={{ width: `${Math.min(percent, 100)}%` }}
        />
      </div>
      <div className="text-center">{complete}</div>
    </div>
  )
}
