import { create } from "zustand"

/** Counts the wishes of other parts of the page to have the cursor in the composer. */
export const composerFocus = create<{ requests: number }>()(() => ({ requests: 0 }))

export const focusComposer = () => composerFocus.setState(({ requests }) => ({ requests: requests + 1 }))
