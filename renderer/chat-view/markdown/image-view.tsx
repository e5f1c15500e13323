import { type CSSProperties, useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { fileUrlToPath } from "../../core/file-urls.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { cx } from "../../ui/cx.ts"
import { createImageUrl, revokeImageUrl } from "../../ui/object-urls.ts"
import { runInQueue } from "../media/image-queue.ts"
import { reservedSpace, sizeOf } from "../media/image-size.ts"
import { BlockedMedia } from "./blocked-media.tsx"
import { imageSource } from "./image-source.ts"
import { useIsHeldBack } from "./remote-content.ts"

const maxBytes = 20 * 1024 * 1024

/** A URL without an image: the browser shows the alternative text. Some styles select missing images by this URL. */
const missingImage = "data:,"

/** An empty image, shown until the file has been read. Without any URL, the browser would draw a frame. */
const emptyImage = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='0' height='0'/>"

/**
 * The space that images take up, by the URLs of their files, until the page is reloaded. Rows unmount when they are
 * scrolled out of view. If their images came back without their height, the rows around them would move out of view and
 * back again, endlessly.
 */
const sizeCache = new Map<string, CSSProperties>()

/**
 * The estimated size of a file that hasn't been read yet. With less height, all images of a long reply would be in view
 * at first, and be read.
 */
const estimatedSize = { height: 300 }

/** The size of an alternative text. */
const oneLine = { minHeight: 23 }

async function readImage(source: string): Promise<string> {
  const path = fileUrlToPath(source)
  const file = path ? await hostApi.files.readBinary(path, { maxBytes }) : undefined
  return file?.ok && file.mimeType.startsWith("image/") ? createImageUrl(file) : missingImage
}

/**
 * Returns a URL that the page can load, or undefined until a file has been read. The main process does that, since the
 * page itself can't open files.
 */
function useReadableSource(source: string | undefined, version: string | undefined): string | undefined {
  const isFile = source?.toLowerCase().startsWith("file:")
  const [read, setRead] = useState<string>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version reads the file again.
  useEffect(() => {
    if (!source || !isFile) return
    let isCurrent = true
    // Many images are gone before their turn comes: they were only scrolled past, or rendered to be copied.
    const reading = runInQueue(async () => (isCurrent ? readImage(source) : missingImage)).catch(error => {
      console.warn("An image could not be read:", error)
      return missingImage
    })
    reading.then(image => isCurrent && setRead(image))
    return () => {
      isCurrent = false
      reading.then(revokeImageUrl)
    }
  }, [source, isFile, version])
  return isFile ? read : source
}

interface ImageViewProps {
  source: unknown
  alt?: string
  /**
   * Whether an image on the web is loaded only when the user wants it. Must be true for everything that an agent's text
   * names.
   */
  needsConsent?: boolean
  /** A new one reads the file again. Until then, the old image stays. */
  version?: string
}

/** An image that an agent or a file names. Renders nothing if the page may not show what the URL leads to. */
export function ImageView({ source, alt, needsConsent = true, version }: ImageViewProps) {
  const { t } = useTranslation("chat")
  const named = imageSource(source)
  const isHeldBack = useIsHeldBack(named, needsConsent)
  const url = useReadableSource(named, version)
  const [size, setSize] = useState<CSSProperties>()
  if (!named) return null
  if (isHeldBack) return <BlockedMedia url={named} />

  const isFile = url !== named
  const storeSize = (newSize: CSSProperties) => {
    if (isFile) sizeCache.set(named, newSize)
    setSize(newSize)
  }
  return (
    <img
      src={url ?? emptyImage}
      data-file={url ? undefined : named}
      alt={alt || t("acp.image")}
      loading="lazy"
      // Otherwise, the background would flash up before the image.
      decoding="sync"
      onLoad={async ({ currentTarget }) => url && storeSize(reservedSpace(await sizeOf(currentTarget)))}
      onError={() => storeSize(oneLine)}
      className={cx(size && size !== oneLine && "dark:image-background")}
      style={size ?? sizeCache.get(named) ?? (isFile ? estimatedSize : undefined)}
    />
  )
}
