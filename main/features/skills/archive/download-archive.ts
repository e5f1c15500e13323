const maxBytes = 50 * 1024 * 1024

export interface DownloadOptions {
  fetch: typeof fetch
  /** Milliseconds. The download is aborted if nothing arrives for this long. */
  idleTimeoutMs?: number
}

/** Downloads an archive. Throws if it exceeds the maximum size. */
export async function downloadSkillArchive(
  url: string,
  { fetch, idleTimeoutMs = 60_000 }: DownloadOptions,
): Promise<Buffer> {
  const request = new AbortController()
  const giveUp = setTimeout(() => {
    request.abort(new Error("Skill download timed out: the server has stopped sending"))
  }, idleTimeoutMs)
  try {
    const response = await fetch(url, { signal: request.signal })
    if (!response.ok) throw new Error(`Skill download failed (${response.status})`)
    const announced = response.headers.get("content-length")
    if (announced !== null) checkSize(Number(announced))
    const chunks: Uint8Array[] = []
    let size = 0
    for await (const chunk of response.body ?? []) {
      giveUp.refresh()
      size += chunk.length
      checkSize(size)
      chunks.push(chunk)
    }
    checkSize(size)
    return Buffer.concat(chunks)
  } finally {
    clearTimeout(giveUp)
    // An unread response would keep the connection open.
    request.abort()
  }
}

function checkSize(size: number): void {
  if (!Number.isInteger(size) || size <= 0 || size > maxBytes)
    throw new Error("Skill archive size is invalid")
}
