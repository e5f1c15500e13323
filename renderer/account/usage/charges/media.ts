const extensions = {
  image: ["jpg", "jpeg", "png", "gif", "bmp", "webp", "svg"],
  video: ["mp4", "webm", "ogg", "mov", "avi"],
  audio: ["mp3", "wav", "ogg", "aac", "flac"],
}

type MediaKind = keyof typeof extensions

/**
 * Judges by the extension of the URL's path, or else of the whole URL: "download?file=cat.png". ".ogg" counts as a
 * video.
 */
export const mediaKind = (address: string): MediaKind | undefined =>
  kindByExtension(address.replace(/[?#].*$/s, "")) ?? kindByExtension(address)

function kindByExtension(text: string): MediaKind | undefined {
  const extension = /\.([^.?#]*)[^.]*$/.exec(text)?.[1]?.toLowerCase() ?? ""
  return (Object.keys(extensions) as MediaKind[]).find(kind => extensions[kind].includes(extension))
}

export function mediaFileName(address: string): string {
  const path = URL.parse(address)?.pathname ?? address.replace(/\?.*$/s, "")
  const name = path.split("/").at(-1)!
  try {
    return decodeURIComponent(name) || "download"
  } catch {
    return name
  }
}
