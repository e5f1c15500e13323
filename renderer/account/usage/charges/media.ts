const extensions = {
  image: ["jpg", "jpeg", "png", "gif", "bmp", "webp", "svg"],
  video: ["mp4", "webm", "ogg", "mov", "avi"],
  audio: ["mp3", "wav", "ogg", "aac", "flac"],
}

type MediaKind = keyof typeof extensions

/** By the address's ending; ".ogg" counts as a video. Nothing for another kind of file. */
export function mediaKind(address: string): MediaKind | undefined {
  const extension = /\.([^./]*)$/.exec(address.replace(/[?#].*$/s, ""))?.[1]?.toLowerCase() ?? ""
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
