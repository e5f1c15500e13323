export interface SecondInstanceFocusState {
  /** Whether the window gets the focus when it first appears, because the application was started again before that. */
  pendingSecondInstanceFocus: boolean
}

/** To be called when the application is started again. Without a window, also stores that the focus is pending. */
export function decideSecondInstanceFocus(
  state: SecondInstanceFocusState,
  hasWindow: boolean,
): "focus-now" | "defer" {
  state.pendingSecondInstanceFocus = !hasWindow
  return hasWindow ? "focus-now" : "defer"
}

/** To be called when the window can be shown for the first time. Resets the pending focus. */
export function takeDeferredFocus(state: SecondInstanceFocusState): "focus" | "show" {
  const { pendingSecondInstanceFocus } = state
  state.pendingSecondInstanceFocus = false
  return pendingSecondInstanceFocus ? "focus" : "show"
}
