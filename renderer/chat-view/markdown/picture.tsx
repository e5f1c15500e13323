import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { hostApi } from "../../core/host/host-api.ts"
import { imageSource } from "./image-source.ts"

const maxBytes = 20 * 1024 * 1024

async function readPicture(address: string): Promise<string | undefined> {
  const path = decodeURIComponent(new URL(address).pathname).replace(/^\/(?=[a-z]:)/i, "")
  const file = await hostApi.files.readBinary(path, { maxBytes })
  if (!file.ok || !file.mimeType.startsWith("image/")) return undefined
  return URL.createObjectURL(new Blob([new Uint8Array(file.data)], { type: file.mimeType }))
}

/** The page itself can't open files, so the main process reads them. */
function useReadableSource(source: string | undefined): string | undefined {
  const isFile = source?.toLowerCase().startsWith("file:")
  const [read, setRead] = useState<string>()
  useEffect(() => {
    if (!source || !isFile) return
    let isCurrent = true
    let url: string | undefined
    readPicture(source)
      .then(picture => {
        url = picture
        if (isCurrent) setRead(picture)
        else if (picture) URL.revokeObjectURL(picture)
      })
      .catch(error => console.warn("A picture could not be read:", error))
    return () => {
      isCurrent = false
      if (url) URL.revokeObjectURL(url)
    }
  }, [source, isFile])
  return isFile ? read : source
}

/** A picture of a text. One whose address leads nowhere from here is left out. */
export function Picture({ source, alt }: { source: unknown; alt?: string }) {
  const { t } = useTranslation("chat")
  const address = useReadableSource(imageSource(source))
  return address ? <img src={address} alt={alt || t("acp.image")} loading="lazy" /> : null
}
