import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { fileUrlToPath } from "../../core/file-addresses.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { cx } from "../../ui/cx.ts"
import { measurePicture, type PictureSize, placeOf } from "../media/picture-size.ts"
import { ForeignMedia } from "./foreign-media.tsx"
import { imageSource } from "./image-source.ts"
import { useIsHeldBack } from "./wanted-addresses.ts"

const maxBytes = 20 * 1024 * 1024

interface Readable {
  address?: string
  size?: PictureSize
}

/** Holds no picture: the browser then shows the words that stand for one. */
const broken: Readable = { address: "data:," }

/** Without any address the browser would draw a frame. */
const unread = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>"

/**
 * By their addresses. A transcript lets go of what is out of view: where pictures came back without their height, the
 * rows around them moved out of view and back again, without an end.
 */
const sizes = new Map<string, PictureSize>()

async function readPicture(source: string): Promise<Readable> {
  const path = fileUrlToPath(source)
  const file = path ? await hostApi.files.readBinary(path, { maxBytes }) : undefined
  if (!file?.ok || !file.mimeType.startsWith("image/")) return broken
  const address = URL.createObjectURL(new Blob([new Uint8Array(file.data)], { type: file.mimeType }))
  const size = await measurePicture(address)
  if (!size) {
    URL.revokeObjectURL(address)
    return broken
  }
  sizes.set(source, size)
  return { address, size }
}

/** The page itself can't open files, so the main process reads them. */
function useReadable(source: string | undefined): Readable {
  const isFile = source?.toLowerCase().startsWith("file:")
  const [read, setRead] = useState<Readable>()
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
      reading.then(({ address }) => URL.revokeObjectURL(address!))
    }
  }, [source, isFile])
  return isFile ? (read ?? { size: sizes.get(source!) }) : { address: source }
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
  const { address, size } = useReadable(named)
  if (!named || !(address || size)) return null
  if (isHeldBack) return <ForeignMedia address={named} />
  return (
    <img
      src={address ?? unread}
      alt={alt || t("acp.image")}
      loading="lazy"
      className={cx(address && address !== broken.address && "dark:chequered")}
      style={size && placeOf(size)}
    />
  )
}
