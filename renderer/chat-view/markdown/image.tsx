import { type CSSProperties, useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { fileUrlToPath } from "../../core/file-addresses.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { cx } from "../../ui/cx.ts"
import { holdPicture, letGoOfPicture } from "../../ui/object-urls.ts"
import { oneByOne } from "../media/image-queue.ts"
import { placeOf, sizeOf } from "../media/image-size.ts"
import { BlockedMedia } from "./blocked-media.tsx"
import { imageSource } from "./image-source.ts"
import { useIsHeldBack } from "./remote-content.ts"

const maxBytes = 20 * 1024 * 1024

/** Holds no picture: the browser then shows the words that stand for one. */
const broken = "data:,"

/** Without any address the browser would draw a frame. */
const unread = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='0' height='0'/>"

/**
 * How much room pictures take, by the addresses of their files. A transcript lets go of what is out of view: where
 * pictures came back without their height, the rows around them moved out of view and back again, without an end.
 */
const places = new Map<string, CSSProperties>()

/** Of a file that wasn't read yet. With less, all pictures of a long answer would be in view at first, and be read. */
const likely = { height: 300 }

/** Of the words that stand for a picture. */
const oneLine = { minHeight: 23 }

async function readPicture(source: string): Promise<string> {
  const path = fileUrlToPath(source)
  const file = path ? await hostApi.files.readBinary(path, { maxBytes }) : undefined
  return file?.ok && file.mimeType.startsWith("image/") ? holdPicture(file) : broken
}

/** The page itself can't open files, so the main process reads them. */
function useReadableSource(source: string | undefined): string | undefined {
  const isFile = source?.toLowerCase().startsWith("file:")
  const [read, setRead] = useState<string>()
  useEffect(() => {
    if (!source || !isFile) return
    let isCurrent = true
    // Many were only scrolled past, or there to be copied, and are gone again by then.
    const reading = oneByOne(async () => (isCurrent ? readPicture(source) : broken)).catch(error => {
      console.warn("A picture could not be read:", error)
      return broken
    })
    reading.then(picture => isCurrent && setRead(picture))
    return () => {
      isCurrent = false
      reading.then(letGoOfPicture)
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
  const [place, setPlace] = useState<CSSProperties>()
  if (!named) return null
  if (isHeldBack) return <BlockedMedia address={named} />

  const isFile = address !== named
  const keep = (newPlace: CSSProperties) => {
    if (isFile) places.set(named, newPlace)
    setPlace(newPlace)
  }
  return (
    <img
      src={address ?? unread}
      data-file={address ? undefined : named}
      alt={alt || t("acp.image")}
      loading="lazy"
      // Else what is behind it would flash up before it.
      decoding="sync"
      onLoad={async ({ currentTarget }) => address && keep(placeOf(await sizeOf(currentTarget)))}
      onError={() => keep(oneLine)}
      className={cx(place && place !== oneLine && "dark:behind-picture")}
      style={place ?? places.get(named) ?? (isFile ? likely : undefined)}
    />
  )
}
