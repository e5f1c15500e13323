import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { readOutgoingMediaRecord } from "../../chat/attachments/outgoing-media.ts"
import { unknownMimeType } from "../../chat/mime-types.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"

interface SentFile {
  path: string
  mimeType: string
}

/** Finds the file behind a URL under which the gateway offers media that it has sent. */
export async function findSentFile(address: string): Promise<SentFile | undefined> {
  return (await readOutgoingMediaRecord({ uri: address })) ?? readLegacyRecord(address)
}

/** Some records are in the gateway's home folder, wherever its state folder is, and have fewer fields. */
async function readLegacyRecord(address: string): Promise<SentFile | undefined> {
  try {
    const id = /\/api\/chat\/media\/outgoing\/[^/]+\/([^/]+)\//.exec(address)?.[1]
    const name = id && decodeURIComponent(id)
    if (!name || !/^[\w.-]+$/.test(name)) return undefined
    const record = join(getBrantlixHome(), "media", "outgoing", "records", `${name}.json`)
    const { path, contentType } = JSON.parse(await readFile(record, "utf8")).original
    if (typeof path !== "string" || !path) return undefined
    return { path, mimeType: typeof contentType === "string" && contentType ? contentType : unknownMimeType }
  } catch {
    return undefined
  }
}
