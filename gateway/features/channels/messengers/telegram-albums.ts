import { setTimeout as wait } from "node:timers/promises"
import type { Incoming, Link } from "../channel.ts"

/** The pictures of an album come close together. */
const togetherMs = 2000

/**
 * Each picture of an album is a message, and only one of them has the words. The others are passed on when none has:
 * then their sender has to hear that nothing was read.
 */
export function withAlbums({ receive }: Pick<Link, "receive">) {
  const read = new Set<string>()
  const later = (act: () => unknown) =>
    wait(togetherMs, undefined, { ref: false })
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
    later(() => later(() => read.delete(album)))
  }
}
