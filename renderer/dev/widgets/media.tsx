import { useState } from "react"
import type { AttachedFile } from "../../chat-state/types.ts"
import { AudioCard } from "../../legacy-chat/media/audio-card.tsx"
import { HtmlFileCard } from "../../legacy-chat/media/html-file-card.tsx"
import { AssistantImageCard, MarkdownImageCard, UserImageCard } from "../../legacy-chat/media/image-cards.tsx"
import { ImagePreviewPlaceholder } from "../../legacy-chat/media/image-preview-placeholder.tsx"
import { MediaLightbox } from "../../legacy-chat/media/lightbox.tsx"
import type { MediaSource } from "../../legacy-chat/media/media-source.ts"
import { MessageFileCard } from "../../legacy-chat/media/message-file-card.tsx"
import { VideoCard } from "../../legacy-chat/media/video-card.tsx"

const drawing =
  "<svg xmlns='http://www.w3.org/2000/svg' width='900' height='500'><path fill='teal' d='M0 0h900v500H0z'/><path fill='gold' d='m0 500 450-400 450 400z'/></svg>"
export const image: MediaSource = {
  src: `data:image/svg+xml;base64,${btoa(drawing)}`,
  fileName: "pyramid.svg",
  filePath: "/home/anna/pyramid.svg",
  mimeType: "image/svg+xml",
}
const film: MediaSource = { src: "data:video/mp4,", fileName: "ferry.mp4", mimeType: "video/mp4" }
const sound: MediaSource = {
  src: "data:audio/wav,",
  fileName: "a recording of the harbour.wav",
  mimeType: "audio/wav",
}

const file = (fileName: string, mimeType: string, fields?: Partial<AttachedFile>): AttachedFile => ({
  fileName,
  mimeType,
  fileSize: 0,
  preview: null,
  filePath: `/home/anna/${fileName}`,
  ...fields,
})

export function Media() {
  const [shown, setShown] = useState<{ kind: "image" | "video"; media: MediaSource }>()
  const showImage = (media: MediaSource) => setShown({ kind: "image", media })
  return (
    <div className="flex flex-wrap items-start gap-3">
      <UserImageCard media={image} onPreview={showImage} />
      <AssistantImageCard media={image} onPreview={showImage} />
      <ImagePreviewPlaceholder file={file("new.png", "image/png")} />
      <ImagePreviewPlaceholder file={file("gone.png", "image/png", { previewStatus: "unavailable" })} />
      <VideoCard media={film} onPreview={media => setShown({ kind: "video", media })} />
      <AudioCard media={sound} />
      <MarkdownImageCard
        src={`https://${"a-long-name.".repeat(5)}example.com/map.png`}
        onPreview={showImage}
      />
      <AudioCard media={{ ...sound, src: "https://radio.example.com/live.mp3", needsConsent: true }} />
      <HtmlFileCard file={file("ferries.html", "text/html")} />
      <MessageFileCard file={file("report.pdf", "application/pdf", { fileSize: 1536 })} />
      <MessageFileCard file={file("pictures", "application/x-directory")} />
      <MessageFileCard file={file("nowhere.zip", "application/zip", { filePath: undefined })} />
      {shown && <MediaLightbox {...shown} onClose={() => setShown(undefined)} />}
    </div>
  )
}
