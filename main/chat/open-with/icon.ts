import type { System } from "./types.ts"

const maxDataUrlLength = 65_536
const strictBase64 = /^(?:[\dA-Za-z+/]{4})*(?:[\dA-Za-z+/]{4}|[\dA-Za-z+/]{3}=|[\dA-Za-z+/]{2}==)$/
const pngSignature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])

/** Returns undefined unless the data is a small PNG image. */
export function pngIconDataUrl(base64: unknown): string | undefined {
  if (typeof base64 !== "string") return undefined
  const dataUrl = `data:image/png;base64,${base64}`
  const isPng =
    dataUrl.length <= maxDataUrlLength &&
    strictBase64.test(base64) &&
    Buffer.from(base64, "base64").subarray(0, 8).equals(pngSignature)
  return isPng ? dataUrl : undefined
}

export async function loadIconDataUrl(
  loadIcon: System["loadIcon"],
  path: string,
): Promise<string | undefined> {
  try {
    const icon = await loadIcon(path)
    return icon.isEmpty() ? undefined : pngIconDataUrl((await icon.toPNG()).toString("base64"))
  } catch {
    return undefined
  }
}
