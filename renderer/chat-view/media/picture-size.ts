export interface PictureSize {
  width: number
  height: number
}

/** Known before it is drawn, so that nothing has to move once it is there. Undefined for a damaged picture. */
export function measurePicture(source: string): Promise<PictureSize | undefined> {
  const image = new Image()
  return new Promise(resolve => {
    // `decode` would wait for a frame, and a window that nobody sees draws none.
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => resolve(undefined)
    image.src = source
  })
}

const tallest = 420

/** Keeps the picture's place until it has been drawn. A drawing in SVG can be without a size. */
export function placeOf({ width, height }: PictureSize) {
  if (!width || !height) return undefined
  return { width: Math.min(width, (tallest * width) / height), aspectRatio: width / height }
}
