/*
 * Chooses a card for each image and file of a message and lays them out in a wrapping row. Content
 * images come first, then attached ones if there are no content images, then the other files. Each
 * file is tested in a fixed order: image, video, audio, HTML, and the plain card for whatever is
 * left. Images and videos share one preview state, whose element is rendered at the end of the
 * row.
 */
import type { AttachedFile } from "../../chat-state/types.ts"
import { isDrawable } from "../../files/file-types.ts"
import { AudioCard } from "../media/audio-card.tsx"
import { HtmlFileCard } from "../media/html-file-card.tsx"
import { AssistantImageCard, UserImageCard } from "../media/image-cards.tsx"
import { ImagePreviewPlaceholder } from "../media/image-preview-placeholder.tsx"
import type { MediaSource } from "../media/media-source.ts"
import { MessageFileCard } from "../media/message-file-card.tsx"
import { VideoCard } from "../media/video-card.tsx"
import { isHtmlFile } from "./shown-files.ts"
import { usePreview } from "./use-preview.tsx"

interface MessageFilesProps {
  /**
   * Besides the alignment, this decides the image card, the consent and the special cards: a
   * user's video, sound or HTML file gets the plain card.
   */
  isUser: boolean
  /** The images in the message's own content. If there are any, attached images aren't shown. */
  images: readonly MediaSource[]
  files: readonly AttachedFile[]
  /**
   * Reaches the HTML and plain cards only. If it is undefined, their default, `openFile`, applies.
   */
  onOpenFile?: (file: AttachedFile) => void
}

export function MessageFiles({ isUser, images, files, onOpenFile }: MessageFilesProps) {
  const { open, preview } = usePreview()
  const ImageCard = isUser ? UserImageCard : AssistantImageCard
  const showImage = (media: MediaSource) => open({ kind: "image", media })
  const isImage = ({ mimeType }: AttachedFile) => isDrawable(mimeType)
  // Images are shown together, above the small cards.
  const shown = [
    ...(images.length === 0 ? files.filter(isImage) : []),
    ...files.filter(file => !isImage(file)),
  ]
  // Without this, a message of text alone would get an empty row, and the gap around it in the
  // message's column.
  if (images.length + shown.length === 0) return null
  return (
    <div className={`flex flex-wrap items-start gap-1.5 ${isUser ? "justify-end" : ""}`}>
      {images.map((media, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the images of a message stay as they are.
        <ImageCard key={index} media={media} onPreview={showImage} />
      ))}
      {shown.map((file, index) => {
        // An identifier of the file's own lets React keep a card's state when the list changes.
        // The index is the last resort, as it shifts with the files before it.
        const key = file.filePath ?? file.gatewayUrl ?? file.externalUrl ?? index
        const { mimeType, preview: filePreview, externalUrl } = file
        const media = mediaOf(file, !isUser)
        if (isImage(file)) {
          // Only `preview` counts for an image: one with just an external URL shows the
          // placeholder, although `mediaOf` would fall back on that URL.
          return filePreview ? (
            <ImageCard key={key} media={media} onPreview={showImage} />
          ) : (
            <ImagePreviewPlaceholder key={key} file={file} />
          )
        }
        // Without a preview or URL there would be nothing to play, so such a video falls through
        // to the plain card. The same goes for sounds below.
        if (!isUser && (filePreview || externalUrl) && mimeType.startsWith("video/")) {
          return <VideoCard key={key} media={media} onPreview={() => open({ kind: "video", media })} />
        }
        if (!isUser && (filePreview || externalUrl) && mimeType.startsWith("audio/")) {
          return <AudioCard key={key} media={media} />
        }
        // The HTML card's buttons work on a path. A file without one gets the plain card, which
        // can also open an external URL.
        return !isUser && file.filePath && isHtmlFile(file) ? (
          <HtmlFileCard key={key} file={file} onOpen={onOpenFile} />
        ) : (
          <MessageFileCard key={key} file={file} onOpen={onOpenFile} />
        )
      })}
      {preview}
    </div>
  )
}

/** An agent can name any URL (`needsConsent`): it isn't requested before the user has agreed. */
const mediaOf = (file: AttachedFile, needsConsent: boolean): MediaSource => ({
  src: file.preview ?? file.externalUrl ?? "",
  fileName: file.fileName,
  filePath: file.filePath,
  mimeType: file.mimeType,
  needsConsent,
})
