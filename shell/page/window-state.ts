/**
 * Reports whether the window has the focus and is visible. Also does so after each change of its size or zoom: the main
 * process then reads the zoom level, and enforces the minimum size.
 */
export function watchWindowState(report: (state: { focused: boolean; visible: boolean }) => void): void {
  const reportState = () =>
    report({ focused: document.hasFocus(), visible: document.visibilityState === "visible" })
  let resizing: ReturnType<typeof setTimeout> | undefined
  addEventListener("resize", () => {
    clearTimeout(resizing)
    resizing = setTimeout(reportState, 200)
  })
  // A "blur" also comes when the focus moves into a frame. `hasFocus` is right only after the event.
  for (const name of ["focus", "blur"]) addEventListener(name, () => setTimeout(reportState))
  document.addEventListener("visibilitychange", reportState)
  reportState()
}
