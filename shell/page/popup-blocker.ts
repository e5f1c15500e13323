/** Lets a page in a frame open one URL after each click or key press of the user. */
export function withPopupBlocker(open: (url: string) => void): (url: string) => void {
  let clicked = false
  for (const type of ["pointerdown", "keydown"]) {
    addEventListener(
      type,
      event => {
        clicked ||= event.isTrusted
      },
      true,
    )
  }
  return url => {
    if (clicked && navigator.userActivation.isActive) open(url)
    clicked = false
  }
}
