import type { MouseEvent } from "react"

/** Ignores the second click of a double click, for buttons that take the place of the one that was meant. */
export const ignoreDoubleClick =
  (act: () => unknown) =>
  ({ detail }: MouseEvent): void => {
    if (detail < 2) act()
  }
