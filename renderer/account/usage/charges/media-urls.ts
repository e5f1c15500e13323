import { percentDecoded } from "../../../core/file-urls.ts"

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
export const mediaKind = (url: string): MediaKind | undefined =>
  kindByExtension(url.replace(/[?#].*$/s, "")) ?? kindByExtension(url)

function kindByExtension(text: string): MediaKind | undefined {
  const extension = /\.([^.?#]*)[^.]*$/.exec(text)?.[1]?.toLowerCase() ?? ""
  return (Object.keys(extensions) as MediaKind[]).find(kind => extensions[kind].includes(extension))
}

export function mediaFileName(url: string): string {
  const path = URL.parse(url)?.pathname ?? url.replace(/\?.*$/s, "")
  return percentDecoded(path.split("/").at(-1)!) || "download"
}
