import { useTranslation } from "react-i18next"
import { Dialog } from "../../../ui/dialog.tsx"
import { ChargeDownloadButton } from "./charge-download-button.tsx"
import { mediaFileName } from "./media-urls.ts"

interface MediaDialogProps {
  kind: "video" | "audio"
  url: string
  open: boolean
  onClose: () => void
}

/** Plays a generated video or audio file. */
export function MediaDialog({ kind, url, open, onClose }: MediaDialogProps) {
  const { t } = useTranslation("dashboard")
  const Player = kind
  return (
    <Dialog
      open={open}
      onClose={onClose}
      width={kind === "video" ? "lg" : "md"}
      title={t(`consume.${kind}`)}
      description={mediaFileName(url)}
      footer={<ChargeDownloadButton url={url} variant="outline" />}
    >
      <Player src={url} controls autoPlay className="max-h-[65vh] w-full rounded-lg" />
    </Dialog>
  )
}
