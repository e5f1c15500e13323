import { create } from "zustand"

/** The turn under the pointer. CSS can't style its rows together, since no element contains just them. */
export const hoveredTurn = create<{ groupId: string | null }>()(() => ({ groupId: null }))

export function noteHover(target: EventTarget | null): void {
  const row = target instanceof Element ? target.closest<HTMLElement>("[data-acp-group-id]") : null
  const groupId = row?.dataset.acpGroupId ?? null
  if (hoveredTurn.getState().groupId !== groupId) hoveredTurn.setState({ groupId })
}
