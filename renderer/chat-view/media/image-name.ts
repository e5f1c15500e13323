import { percentDecoded } from "../../core/file-urls.ts"

const types: Record<string, string> = {
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  avif: "image/avif",
  svg: "image/svg+xml",
}

/** Returns the MIME type by the name's extension, or PNG's if that is unknown. */
export function imageTypeOf(name: string): string {
  const extension = /\.([^.]+)$/.exec(name.replace(/[?#].*$/s, ""))?.[1]
  return types[extension?.toLowerCase() ?? ""] ?? "image/png"
}

/** Returns the image's alternative text, or else the last segment of its URL. */
export function imageNameOf(url: string, alt = ""): string {
  const path = URL.parse(url)?.pathname ?? url.replace(/[?#].*$/s, "")
  const segment = path.split("/").at(-1) ?? ""
  return alt.trim() || percentDecoded(segment) || "image"
}
