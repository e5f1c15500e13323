import { feedFileName, isReleaseVersion, type ReleaseRecord } from "../../common/release-feed.ts"
import { fetchOverHttps } from "./fetch-over-https.ts"

/** Milliseconds. Less than the page's own timeout for a check. */
const feedTimeoutMs = 25_000

/** The newest version in the feed, and the URL of its archive. */
export interface Offer {
  record: ReleaseRecord
  archive: URL
}

/** Returns the newest version in the feed, whose URL has "/" at its end. Throws if the feed can't be used. */
export async function readFeed(feed: string): Promise<Offer> {
  const address = URL.parse(feedFileName(process.platform, process.arch), feed)
  if (!address) throw new Error(`The address for updates is none: ${feed}`)
  const record = checkedRecord(await fetchJson(address))
  return { record, archive: new URL(record.file, address) }
}

async function fetchJson(address: URL): Promise<unknown> {
  const signal = AbortSignal.timeout(feedTimeoutMs)
  try {
    const text = await (await fetchOverHttps(address, signal)).text()
    return parsed(text)
  } catch (error) {
    if (signal.aborted) throw new Error(`${address.host}, the address for updates, doesn't answer`)
    throw error
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Throws if the record is invalid. Version and file become parts of paths, so neither may lead elsewhere. */
function checkedRecord(content: unknown): ReleaseRecord {
  const { version, releaseDate, releaseNotes, file, size, sha512 } = (content ?? {}) as Record<
    string,
    unknown
  >
  const refuse = (what: string, value: unknown) =>
    new Error(`The address for updates offers an unusable ${what}: ${JSON.stringify(value) ?? "none"}`)
  if (typeof version !== "string" || !isReleaseVersion(version)) throw refuse("version", version)
  if (typeof file !== "string" || !/^\w[\w.+-]*$/.test(file)) throw refuse("file name", file)
  if (!Number.isSafeInteger(size) || Number(size) <= 0) throw refuse("size", size)
  if (typeof sha512 !== "string" || !/^[0-9a-f]{128}$/.test(sha512)) throw refuse("checksum", sha512)
  return {
    version,
    releaseDate: typeof releaseDate === "string" ? releaseDate : "",
    ...(typeof releaseNotes === "string" && { releaseNotes }),
    file,
    size: Number(size),
    sha512,
  }
}
