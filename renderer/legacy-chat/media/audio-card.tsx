import { Music } from "lucide-react"
import { CardDownloadButton } from "./download-button.tsx"
import type { MediaSource } from "./media-source.ts"
import { RemoteMedia } from "./remote-media.tsx"

export const AudioCard = ({ media }: { media: MediaSource }) => (
  <RemoteMedia media={media}>
    <div className="group w-[288px] max-w-full rounded-[10px] border border-line bg-surface p-2.5">
      <div className="mb-2 flex h-[27px] items-center gap-2.5">
        <Music size={16} aria-hidden className="shrink-0 text-accent" />
        <span title={media.fileName} className="min-w-0 flex-1 truncate text-[13px] font-medium">
          {media.fileName}
        </span>
        <CardDownloadButton media={media} />
      </div>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody has written any. */}
      <audio src={media.src} preload="metadata" controls aria-label={media.fileName} className="h-8 w-full" />
    </div>
  </RemoteMedia>
)
