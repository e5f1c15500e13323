/** Whether the Escape key closes the editor's search or list of completions, and not what is around the editor. */
export const editorHandlesEscape = (target: EventTarget | null): boolean =>
  target instanceof Element && !!target.closest(".cm-editor")?.querySelector(".cm-search, .cm-tooltip")
