const transparent = "rgba(0, 0, 0, 0)"

/** Reports the page's background, also when the theme changes. */
export function watchBackground(report: (colour: string) => void): void {
  let reported = ""
  const check = () => {
    const colours = [document.body, document.documentElement].map(
      element => element && getComputedStyle(element).backgroundColor,
    )
    const colour = colours.find(colour => colour && colour !== transparent)
    if (!colour || colour === reported) return
    reported = colour
    report(colour)
  }
  addEventListener("load", () => {
    check()
    const changes = new MutationObserver(() => setTimeout(check, 500))
    changes.observe(document.documentElement, { attributes: true })
    matchMedia("(prefers-color-scheme: dark)").addEventListener("change", () => setTimeout(check, 500))
  })
}
