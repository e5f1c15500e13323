import { Play } from "lucide-react"
import { CardDownloadButton } from "./download-button.tsx"
import type { MediaCardProps } from "./media-source.ts"
import { RemoteMedia } from "./remote-media.tsx"

/** Shows the first frame of a video. A click plays it above the whole window. */
export const VideoCard = ({ media, onPreview }: MediaCardProps) => (
  <RemoteMedia media={media}>
    <div className="group relative h-[144px] w-[256px] max-w-full overflow-hidden rounded-[10px] bg-black">
      <button
        type="button"
        aria-label={media.fileName}
        onClick={() => onPreview(media)}
        className="relative block size-full -outline-offset-2"
      >
        <video src={media.src} preload="metadata" muted playsInline className="size-full object-contain" />
        <span
          aria-hidden
          className="absolute inset-0 m-auto flex size-[40px] items-center justify-center rounded-full bg-black/50 text-white group-hover:bg-black/70"
        >
          <Play size={18} />
        </span>
      </button>
      <CardDownloadButton media={media} className="absolute top-1.5 right-1.5" />
    </div>
  </RemoteMedia>
)
