import type { CancellableEvent } from "./types.ts"

export function cancellableEvent(): CancellableEvent {
  let prevented = false
  return {
    get defaultPrevented() {
      return prevented
    },
    preventDefault() {
      prevented = true
    },
  }
}
