/** The page sees first what the user does with the window. */
export function watchWindowState(report: (state: { focused: boolean; visible: boolean }) => void): void {
  const tell = () => report({ focused: document.hasFocus(), visible: document.visibilityState === "visible" })
  let resizing: ReturnType<typeof setTimeout> | undefined
  addEventListener("resize", () => {
    clearTimeout(resizing)
    resizing = setTimeout(tell, 200)
  })
  // Focus that moves into a frame only looks like a window that lost it.
  for (const name of ["focus", "blur"]) addEventListener(name, () => setTimeout(tell))
  document.addEventListener("visibilitychange", tell)
  tell()
}
