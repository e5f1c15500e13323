/*
 * Draws the image cards of a chat through one inner card, which the exported ones vary by class
 * names. `RemoteMedia` is outermost, so while an image is held back, neither its `img` nor its
 * download button is in the page. A click on the image passes the whole media object to
 * `onPreview`. The download button lies in a layer beside the preview button, as buttons can't be
 * nested, and that layer lets clicks through except on the button itself.
 */
import { ZoomIn } from "lucide-react"
import type { SyntheticEvent } from "react"
import { imageNameOf, imageTypeOf } from "../../chat-view/media/image-name.ts"
import { cx } from "../../ui/cx.ts"
import { CardDownloadButton } from "./download-button.tsx"
import type { MediaCardProps, MediaSource } from "./media-source.ts"
import { RemoteMedia } from "./remote-media.tsx"

/**
 * `className` shapes the frame and `imageClassName` the `img` within it, so a card can either crop
 * the image or follow its proportions.
 */
interface ImageCardProps extends MediaCardProps {
  className: string
  imageClassName: string
}

/** An SVG without a size of its own would be invisible. */
function giveSize({ currentTarget: { width, style } }: SyntheticEvent<HTMLImageElement>) {
  // The `width` of a rendered `img` is its laid-out width, which is known only after loading. A
  // width of 0 becomes 320 pixels; any other is left alone.
  if (!width) style.width = "320px"
}

/** Uses inline elements only, since the image can be in the middle of a sentence. */
const ImageCard = ({ media, onPreview, className, imageClassName }: ImageCardProps) => (
  <RemoteMedia media={media}>
    <span className={cx("group relative inline-block overflow-hidden rounded-[10px]", className)}>
      <button
        type="button"
        aria-label={media.fileName}
        onClick={() => onPreview(media)}
        className="block size-full cursor-zoom-in -outline-offset-2"
      >
        <img
          src={media.src}
          alt={media.fileName}
          loading="lazy"
          onLoad={giveSize}
          className={cx("dark:image-background", imageClassName)}
        />
        <span
          aria-hidden
          className="absolute top-1.5 right-1.5 flex size-[24px] items-center justify-center rounded-lg bg-black/50 text-white opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100"
        >
          <ZoomIn size={14} />
        </span>
      </button>
      {/* On a small image, the button would leave no room to click the image itself. */}
      <span className="pointer-events-none absolute inset-0 [container-type:size]">
        <CardDownloadButton
          media={media}
          className="pointer-events-auto absolute right-1.5 bottom-1.5 [@container(width<130px)_or_(height<100px)]:hidden"
        />
      </span>
    </span>
  </RemoteMedia>
)

/**
 * A fixed square that crops: an image of 1600 by 900 is scaled to about 256 by 144 and loses some
 * 56 pixels on either side.
 */
export const UserImageCard = (props: MediaCardProps) => (
  <ImageCard {...props} className="size-[144px] border border-line" imageClassName="size-full object-cover" />
)

/**
 * Limits the width alone and keeps the proportions: an image of 800 by 400 appears at about 320 by
 * 160, or smaller in a narrower column.
 */
export const AssistantImageCard = (props: MediaCardProps) => (
  <ImageCard
    {...props}
    className="max-w-[min(320px,100%)] border border-line"
    imageClassName="block max-w-full"
  />
)

interface MarkdownImageProps {
  src: string
  alt?: string
  onPreview: (media: MediaSource) => void
}

/** An image that a text refers to. */
export function MarkdownImageCard({ src, alt, onPreview }: MarkdownImageProps) {
  const fileName = imageNameOf(src, alt)
  // The type is derived from the name or, if that is empty, from the URL. Consent is always asked
  // for here, since the address stands in a text.
  const media = { src, fileName, mimeType: imageTypeOf(fileName || src), needsConsent: true }
  return (
    <ImageCard
      media={media}
      onPreview={onPreview}
      className="max-w-[min(320px,100%)] align-middle"
      imageClassName="block max-w-full"
    />
  )
}
