/*
 * Streams an update's archive to a file while it counts and hashes the bytes. Chunks pass from
 * `received`, which translates connection errors, through `counted`, which reports progress, to
 * the file. Size and hash are compared at the end, so the file must not be used before the promise
 * resolves. After a failure, a partial file may remain.
 */
import { createHash } from "node:crypto"
import { createWriteStream } from "node:fs"
import { pipeline } from "node:stream/promises"
import type { UpdateProgress } from "../../common/update-status.ts"
import { fetchOverHttps } from "./fetch-over-https.ts"
import type { Offer } from "./read-feed.ts"

const reportIntervalMs = 250

/** Milliseconds without a single byte (a read timeout). */
const readTimeoutMs = 60_000

/** Downloads the archive to `file`. Throws unless it is exactly the one that was offered. */
export async function downloadArchive(
  { archive, record }: Offer,
  file: string,
  signal: AbortSignal,
  report: (progress: UpdateProgress) => void,
): Promise<void> {
  const { version, size, sha512 } = record
  const damaged = () => new Error(`The download of Tessro ${version} is damaged. Try it again.`)
  const brokeOff = (cause?: unknown) =>
    new Error(`The download of Tessro ${version} broke off. Try it again.`, { cause })
  const readTimeout = new AbortController()
  const timer = setTimeout(() => readTimeout.abort(brokeOff()), readTimeoutMs).unref()
  const { body } = await fetchOverHttps(archive, AbortSignal.any([signal, readTimeout.signal]))
  const hash = createHash("sha512")
  const start = performance.now()
  let transferred = 0
  let reported = { transferred: 0, at: start }

  async function* counted(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      // Each chunk restarts the countdown, so a slow download may take longer than the timeout in
      // total.
      timer.refresh()
      transferred += chunk.length
      // Checked before the chunk is passed on, so the file never grows beyond the offered size.
      if (transferred > size) throw damaged()
      hash.update(chunk)
      yield chunk
      const now = performance.now()
      // The chunk that completes the download is reported even within the interval, so progress
      // ends at 100 percent.
      if (now - reported.at < reportIntervalMs && transferred < size) continue
      report({
        total: size,
        delta: transferred - reported.transferred,
        transferred,
        percent: (transferred / size) * 100,
        bytesPerSecond: Math.round(transferred / ((now - start) / 1000)),
      })
      reported = { transferred, at: now }
    }
  }

  async function* received() {
    try {
      yield* body ?? []
    } catch (error) {
      // An abort by the caller keeps its own reason here, rather than counting as a broken
      // connection.
      signal.throwIfAborted()
      throw brokeOff(error)
    }
  }

  await pipeline(received, counted, createWriteStream(file), { signal })
  if (transferred !== size || hash.digest("hex") !== sha512) throw damaged()
}
