import { buffer } from "node:stream/consumers"
import { ZipFile } from "yazl"

export interface ZippedFile {
  name: string
  content?: string
  mode?: number
}

/** Packs an archive, even one that no regular program would create. */
export async function zip(files: ZippedFile[], claimedSize?: number): Promise<Buffer> {
  const zip = new ZipFile()
  const harmlessName = (name: string) => name.replaceAll("\\", "/").replaceAll("..", "__").replace(/^\//, "_")
  for (const { name, content = "", mode = 0o100644 } of files) {
    zip.addBuffer(Buffer.from(content), harmlessName(name), { mode })
  }
  zip.end()
  const archive = await buffer(zip.outputStream)
  for (const { name } of files) writeOver(archive, harmlessName(name), name)
  // The size is 24 bytes into the first entry of the central directory, which is at the archive's end.
  if (claimedSize !== undefined) archive.writeUInt32LE(claimedSize, archive.indexOf("PK\x01\x02") + 24)
  return archive
}

function writeOver(archive: Buffer, text: string, next: string): void {
  if (text === next) return
  for (let at = archive.indexOf(text); at >= 0; at = archive.indexOf(text, at + 1)) archive.write(next, at)
}
