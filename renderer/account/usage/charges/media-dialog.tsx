import { useTranslation } from "react-i18next"
import { Dialog } from "../../../ui/dialog.tsx"
import { DownloadButton } from "./download-button.tsx"
import { mediaFileName } from "./media.ts"

interface MediaDialogProps {
  kind: "video" | "audio"
  address: string
  open: boolean
  onClose: () => void
}

/** Plays a generated video or audio file. */
export function MediaDialog({ kind, address, open, onClose }: MediaDialogProps) {
  const { t } = useTranslation("dashboard")
  const Player = kind
  return (
    <Dialog
      open={open}
      onClose={onClose}
      width={kind === "video" ? "lg" : "md"}
      title={t(`consume.${kind}`)}
      description={mediaFileName(address)}
      footer={<DownloadButton address={address} variant="outline" />}
    >
      <Player src={address} controls autoPlay className="max-h-[65vh] w-full rounded-lg" />
    </Dialog>
  )
}
