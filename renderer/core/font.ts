/** Loads the page's font. To be awaited before the first render, or the text would jump when the font arrives. */
export async function loadFont(): Promise<void> {
  const latinAndCyrillic = "Aя"
  await document.fonts.load('14px "Inter Variable"', latinAndCyrillic).catch(() => {
    // The system's font serves as the fallback.
  })
}
