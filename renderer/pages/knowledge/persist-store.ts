import type { StoreApi } from "zustand"
import { createPersistentValue } from "../../core/persistent-value.ts"

interface PersistOptions<State, Part> {
  /** Selects what is stored. Must return the same object until something in it changes. */
  part: (state: State) => Part
  /** Joins what was stored with the current state. */
  join: (kept: Part, state: State) => Partial<State>
}

/** Persists a part of a store across reloads and restarts. Resolves once the stored part is read, and never rejects. */
export async function persistStore<State, Part>(
  storageKey: string,
  store: StoreApi<State>,
  { part, join }: PersistOptions<State, Part>,
): Promise<void> {
  const currentPart = () => part(store.getState())
  let saved = currentPart()
  const { whenRead, write } = createPersistentValue<Part>(storageKey, stored => {
    store.setState(state => join(stored, state))
    saved = stored
  })
  await whenRead
  let isSaving = false
  /** One write at a time: writing a long text takes longer than typing the next character. */
  async function save(): Promise<void> {
    if (isSaving) return
    isSaving = true
    const takePart = () => {
      saved = currentPart()
      return saved
    }
    while (currentPart() !== saved) {
      await write(takePart).catch(error => console.warn(`The ${storageKey} could not be stored:`, error))
    }
    isSaving = false
  }
  store.subscribe(save)
  save()
}
