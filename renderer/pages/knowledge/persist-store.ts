import type { StoreApi } from "zustand"
import { readPersistent, writePersistent } from "../../core/persistent-storage.ts"

interface Keeping<State, Part> {
  /** The same object as long as nothing of it has changed. */
  part: (state: State) => Part
  /** What the last page has left joins what is there already. */
  join: (kept: Part, state: State) => Partial<State>
}

/** Lets a part of a store outlive the page. Settles when what the last page has left is there. */
export async function persistStore<State, Part>(
  storageKey: string,
  store: StoreApi<State>,
  { part, join }: Keeping<State, Part>,
): Promise<void> {
  let saved: Part | undefined
  try {
    const kept = (await readPersistent(storageKey)) as Part | undefined
    if (kept) store.setState(state => join(kept, state))
    saved = kept
  } catch (error) {
    console.warn(`The ${storageKey} of the last page could not be read:`, error)
  }
  let isSaving = false
  /** One writing at a time: a long text takes longer than a key. */
  async function save(): Promise<void> {
    if (isSaving) return
    isSaving = true
    for (let current = part(store.getState()); current !== saved; current = part(store.getState())) {
      saved = current
      await writePersistent(storageKey, current).catch(error =>
        console.warn(`The ${storageKey} could not be kept:`, error),
      )
    }
    isSaving = false
  }
  // Not earlier: what the last page has left would be written over.
  store.subscribe(save)
  save()
}
