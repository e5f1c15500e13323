import { Folder } from "lucide-react"
import { useTranslation } from "react-i18next"

/** A folder that the user attached. Its card opens nothing, and doesn't show whether the folder still exists. */
export function FolderCard({ name, path }: { name: string; path?: string }) {
  const { t } = useTranslation("chat")
  return (
    <div className="flex w-full min-w-0 items-center gap-2.5 rounded-[10px] border border-line bg-surface px-3 py-1.5">
      <Folder size={16} aria-hidden data-testid="acp-attachment-icon" className="shrink-0 text-accent" />
      <div className="min-w-0 flex-1">
        <p className="truncate text-[13px] font-medium" title={path ?? name}>
          {name}
        </p>
        <p className="truncate text-[12px] text-faint">{t("composer.folderAttachment")}</p>
      </div>
    </div>
  )
}
