interface PictureSize {
  width: number
  height: number
}

/** Known before it is drawn, so that nothing has to move once it is there. Undefined for a damaged picture. */
export function measurePicture(source: string): Promise<PictureSize | undefined> {
  const image = new Image()
  return new Promise(resolve => {
    // `decode` would wait for a frame, and a window that nobody sees draws none.
    image.onload = () => resolve(sizeOf(image))
    image.onerror = () => resolve(undefined)
    image.src = source
  })
}

/**
 * A drawing in SVG can be without a size, and the browser makes up one that is too small to be read. It refuses a bitmap
 * of such a drawing: nothing else tells it from others.
 */
export async function sizeOf(image: HTMLImageElement): Promise<PictureSize> {
  const { naturalWidth: width, naturalHeight: height } = image
  const isMadeUp = (width === 300 || height === 150) && !(await createImageBitmap(image).catch(() => null))
  const scale = isMadeUp ? 8 : 1
  return { width: width * scale, height: height * scale }
}

const tallest = 420

/** Keeps the picture's place until it has been drawn. */
export function placeOf({ width, height }: PictureSize) {
  return { width: Math.min(width, (tallest * width) / height), aspectRatio: width / height }
}
