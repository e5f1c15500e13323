const transparent = "rgba(0, 0, 0, 0)"

/** Returns the page's background colour as `rgb(…)`, or undefined if the page has none. */
export function pageBackground(): string | undefined {
  const colors = [document.body, document.documentElement].map(
    element => element && getComputedStyle(element).backgroundColor,
  )
  const color = colors.find(color => color && color !== transparent)
  return color && inRgb(color)
}

/**
 * Reports the page's background colour as `rgb(…)`, also when the theme changes. Reports "" for a page with
 * `data-theme="system"`: the browser starts with the last colour, and would show a dark page for ever, even after the
 * desktop has become light.
 */
export function watchBackground(report: (color: string) => void): void {
  let reported: string | undefined
  const check = () => {
    const color = document.documentElement.dataset.theme === "system" ? "" : pageBackground()
    if (color === undefined || color === reported) return
    reported = color
    report(color)
  }
  addEventListener("load", () => {
    check()
    const changes = new MutationObserver(() => setTimeout(check, 500))
    changes.observe(document.documentElement, { attributes: true })
    matchMedia("(prefers-color-scheme: dark)").addEventListener("change", () => setTimeout(check, 500))
  })
}

/** Converts any CSS colour to `rgb(…)`. */
function inRgb(color: string): string {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  return `rgb(${[...context.getImageData(0, 0, 1, 1).data.slice(0, 3)]})`
}
