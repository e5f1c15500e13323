import type { MouseEvent } from "react"

/** Ignores the second click of a double click, for a button that appears where another one was just clicked. */
export const ignoreDoubleClick =
  (act: () => unknown) =>
  ({ detail }: MouseEvent): void => {
    if (detail < 2) act()
  }
