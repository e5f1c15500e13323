/** A second start brings the first one's window forward: at once, or as soon as there is one. */
export interface SecondInstanceFocusState {
  pendingSecondInstanceFocus: boolean
}

export function decideSecondInstanceFocus(
  state: SecondInstanceFocusState,
  hasWindow: boolean,
): "focus-now" | "defer" {
  state.pendingSecondInstanceFocus = !hasWindow
  return hasWindow ? "focus-now" : "defer"
}

/** Asked when the window can be shown for the first time. */
export function takeDeferredFocus(state: SecondInstanceFocusState): "focus" | "show" {
  const { pendingSecondInstanceFocus } = state
  state.pendingSecondInstanceFocus = false
  return pendingSecondInstanceFocus ? "focus" : "show"
}
