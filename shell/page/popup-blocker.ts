/** A page in a frame gets an address opened when the user has clicked or pressed a key there, and one each time. */
export function oneForEachClick(open: (url: string) => void): (url: string) => void {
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
