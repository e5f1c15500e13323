import { Download } from "lucide-react"
import { type MouseEvent, useState } from "react"
import { useTranslation } from "react-i18next"
import type { SaveImageResult } from "../../../../common/host/media.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { Button, type ButtonProps } from "../../../ui/button.tsx"
import { mediaFileName } from "./media-urls.ts"

interface ChargeDownloadButtonProps extends Pick<ButtonProps, "variant" | "size" | "className"> {
  url: string
}

/** Saves a generated file where the user wants it. */
export function ChargeDownloadButton({ url, ...look }: ChargeDownloadButtonProps) {
  const { t } = useTranslation("chat")
  const [isBusy, setBusy] = useState(false)
  const label = t("imageGeneration.download")
  const onClick = (event: MouseEvent) => {
    // Hides the click from the elements around the button.
    event.stopPropagation()
    setBusy(true)
    download(url).finally(() => setBusy(false))
  }
  return (
    <Button
      variant="ghost"
      size="icon"
      {...look}
      busy={isBusy}
      onClick={onClick}
      title={label}
      aria-label={`${label} ${mediaFileName(url)}`}
    >
      <Download size={14} aria-hidden />
    </Button>
  )
}

async function download(url: string): Promise<void> {
  const response = await hostApi.media
    .saveImage({ url, defaultFileName: mediaFileName(url) })
    .catch((error): SaveImageResult => ({ success: false, error: errorMessage(error) }))
  if (response.success || !response.error) return
  console.error("下载失败:", response.error)
  await hostApi.shell.openExternal(url).catch(console.error)
}
