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
