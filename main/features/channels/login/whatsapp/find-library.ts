import { createRequire } from "node:module"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { getBrantlixPackageDir, getBrantlixPackageRealDir } from "../../../../gateway/config/paths.ts"

/** Returns the URL of the library that connects to WhatsApp, which belongs to the gateway's package. */
export function findWhatsAppLibrary(): string {
  const packages = [getBrantlixPackageRealDir(), getBrantlixPackageDir()].map(dir =>
    join(dir, "package.json"),
  )
  for (const base of new Set([...packages, import.meta.filename])) {
    try {
      return pathToFileURL(createRequire(base).resolve("baileys")).href
    } catch {}
  }
  throw new Error(
    "WhatsApp can't be linked: this copy of Tessro was made without the library for it, because of its licence.",
  )
}
