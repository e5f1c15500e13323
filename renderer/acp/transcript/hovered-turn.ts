import { create } from "zustand"

/** The turn under the pointer: its rows are no family in the document, so no style can tell. */
export const hoveredTurn = create<{ groupId: string | null }>()(() => ({ groupId: null }))

export function noteHover(target: EventTarget | null): void {
  const row = target instanceof Element ? target.closest<HTMLElement>("[data-acp-group-id]") : null
  const groupId = row?.dataset.acpGroupId ?? null
  if (hoveredTurn.getState().groupId !== groupId) hoveredTurn.setState({ groupId })
}
