import { setTimeout as wait } from "node:timers/promises"
import type { Incoming, Link } from "../channel.ts"

/** Milliseconds. The images of an album arrive within this time. */
const albumWindowMs = 2000

/**
 * Returns a `receive` for single messages and albums. Each image of an album is a message, and only one of them has the
 * text. The others are dropped, unless there is no text at all: then they are passed on, so that their sender learns
 * that nothing was read.
 */
export function withAlbums({ receive }: Pick<Link, "receive">) {
  /** The albums whose text was passed on. */
  const read = new Set<string>()
  const later = (act: () => unknown) =>
    wait(albumWindowMs, undefined, { ref: false })
      .then(act)
      .catch(() => {})

  return (message: Incoming, album: string | undefined) => {
    if (album && !message.text) {
      later(() => read.has(album) || receive(message))
      return
    }
    receive(message)
    if (!album) return
    read.add(album)
    // An image can arrive up to one window later, and is checked after another one.
    later(() => later(() => read.delete(album)))
  }
}
