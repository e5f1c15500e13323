/** Reports what the user does with the window, which the page notices first. */
export function watchWindowState(report: (state: { focused: boolean; visible: boolean }) => void): void {
  const tell = () => report({ focused: document.hasFocus(), visible: document.visibilityState === "visible" })
  let resizing: ReturnType<typeof setTimeout> | undefined
  addEventListener("resize", () => {
    clearTimeout(resizing)
    resizing = setTimeout(tell, 200)
  })
  // A "blur" also comes when the focus moves into a frame. `hasFocus` is right only after the event.
  for (const name of ["focus", "blur"]) addEventListener(name, () => setTimeout(tell))
  document.addEventListener("visibilitychange", tell)
  tell()
}
