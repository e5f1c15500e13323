import type { MouseEvent } from "react"

/** For a button whose place another one takes at once: the second half of a double click isn't meant for that. */
export const firstClick =
  (act: () => unknown) =>
  ({ detail }: MouseEvent): void => {
    if (detail < 2) act()
  }
