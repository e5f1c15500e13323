import type { StoreApi } from "zustand"
import { readPersistent, writePersistent } from "../../core/persistent-storage.ts"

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
  let saved: Part | undefined
  try {
    const kept = (await readPersistent(storageKey)) as Part | undefined
    if (kept) store.setState(state => join(kept, state))
    saved = kept
  } catch (error) {
    console.warn(`The stored ${storageKey} could not be read:`, error)
  }
  let isSaving = false
  /** One write at a time: writing a long text takes longer than typing the next character. */
  async function save(): Promise<void> {
    if (isSaving) return
    isSaving = true
    for (let current = part(store.getState()); current !== saved; current = part(store.getState())) {
      saved = current
      await writePersistent(storageKey, current).catch(error =>
        console.warn(`The ${storageKey} could not be stored:`, error),
      )
    }
    isSaving = false
  }
  // Only now: an earlier write would replace what was stored before it is read.
  store.subscribe(save)
  save()
}
