import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { fileUrlToPath } from "../../core/file-addresses.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { ForeignMedia } from "./foreign-media.tsx"
import { imageSource } from "./image-source.ts"
import { useIsHeldBack } from "./wanted-addresses.ts"

const maxBytes = 20 * 1024 * 1024

/** Holds no picture: the browser then shows the words that stand for one. */
const broken = "data:,"

async function readPicture(address: string): Promise<string> {
  const path = fileUrlToPath(address)
  const file = path ? await hostApi.files.readBinary(path, { maxBytes }) : undefined
  if (!file?.ok || !file.mimeType.startsWith("image/")) return broken
  return URL.createObjectURL(new Blob([new Uint8Array(file.data)], { type: file.mimeType }))
}

/** The page itself can't open files, so the main process reads them. */
function useReadableSource(source: string | undefined): string | undefined {
  const isFile = source?.toLowerCase().startsWith("file:")
  const [read, setRead] = useState<string>()
  useEffect(() => {
    if (!source || !isFile) return
    let isCurrent = true
    const reading = readPicture(source).catch(error => {
      console.warn("A picture could not be read:", error)
      return broken
    })
    reading.then(picture => isCurrent && setRead(picture))
    return () => {
      isCurrent = false
      reading.then(URL.revokeObjectURL)
    }
  }, [source, isFile])
  return isFile ? read : source
}

interface PictureProps {
  source: unknown
  alt?: string
  /** A web address is asked for nothing before the user wants it. Right for all that an agent's text names. */
  waits?: boolean
}

/** A picture of a text. One whose address leads nowhere from here is left out. */
export function Picture({ source, alt, waits = true }: PictureProps) {
  const { t } = useTranslation("chat")
  const named = imageSource(source)
  const isHeldBack = useIsHeldBack(named, waits)
  const address = useReadableSource(named)
  if (!address) return null
  if (isHeldBack) return <ForeignMedia address={address} />
  return <img src={address} alt={alt || t("acp.image")} loading="lazy" />
}
