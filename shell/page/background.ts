const transparent = "rgba(0, 0, 0, 0)"

/** Reports the page's background colour as `rgb(…)`, also when the theme changes. */
export function watchBackground(report: (colour: string) => void): void {
  let reported = ""
  const check = () => {
    const colours = [document.body, document.documentElement].map(
      element => element && getComputedStyle(element).backgroundColor,
    )
    const colour = colours.find(colour => colour && colour !== transparent)
    if (!colour || colour === reported) return
    reported = colour
    report(inRgb(colour))
  }
  addEventListener("load", () => {
    check()
    const changes = new MutationObserver(() => setTimeout(check, 500))
    changes.observe(document.documentElement, { attributes: true })
    matchMedia("(prefers-color-scheme: dark)").addEventListener("change", () => setTimeout(check, 500))
  })
}

/** Converts any CSS colour to `rgb(…)`. */
function inRgb(colour: string): string {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!
  context.fillStyle = colour
  context.fillRect(0, 0, 1, 1)
  return `rgb(${[...context.getImageData(0, 0, 1, 1).data.slice(0, 3)]})`
}
