interface ImageSize {
  width: number
  height: number
}

/**
 * Returns the size of an image before it is drawn, so that nothing has to move once it is. Returns undefined for a
 * corrupt image.
 */
export function measureImage(source: string): Promise<ImageSize | undefined> {
  const image = new Image()
  return new Promise(resolve => {
    // Not `decode`: it would wait for a frame, and a hidden window draws none.
    image.onload = () => resolve(sizeOf(image))
    image.onerror = () => resolve(undefined)
    image.src = source
  })
}

/**
 * Returns the size of a loaded image. An SVG can have none, and the browser makes up one that is too small to read.
 * Such an SVG is enlarged. Only `createImageBitmap` tells it from others: it rejects it.
 */
export async function sizeOf(image: HTMLImageElement): Promise<ImageSize> {
  const { naturalWidth: width, naturalHeight: height } = image
  const isMadeUp = (width === 300 || height === 150) && !(await createImageBitmap(image).catch(() => null))
  const scale = isMadeUp ? 8 : 1
  return { width: width * scale, height: height * scale }
}

const maxHeight = 420

/** Returns the style that reserves the space of an image until it is drawn. */
export function reservedSpace({ width, height }: ImageSize) {
  return { width: Math.min(width, (maxHeight * width) / height), aspectRatio: width / height }
}
