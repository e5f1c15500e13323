/** Loads the page's font before any text is drawn, or the text would jump when it arrives. */
export async function loadFont(): Promise<void> {
  const latinAndCyrillic = "Aя"
  await document.fonts.load('14px "Inter Variable"', latinAndCyrillic).catch(() => {
    // The system's font does as well.
  })
}
