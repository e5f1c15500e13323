/*
 * Shows an image or a video in a modal dialog that is open for as long as the component is
 * mounted. It has no open state of its own: Escape, a click beside the media and the close button
 * all end in `onClose`, and the caller must then stop rendering it. The focus is remembered on
 * opening and given back on closing.
 */
import { FolderOpen, type LucideIcon, X } from "lucide-react"
import { Dialog as Radix } from "radix-ui"
import { revealPath } from "../../files/reveal-path.ts"
import { announce } from "../../ui/announce.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { useFocusReturn } from "../../ui/focus-return.ts"
import { DownloadButton } from "./download-button.tsx"
import type { MediaSource } from "./media-source.ts"

interface MediaLightboxProps {
  /**
   * Chooses the element by itself; the MIME type in `media` isn't consulted, so the caller has to
   * keep the two in agreement.
   */
  kind: "image" | "video"
  media: MediaSource
  onClose: () => void
}

/**
 * These are limits, not sizes: a small image keeps its own size. The height left over, 15% of the
 * window, is for the row of buttons below.
 */
const size = "max-h-[85vh] max-w-[90vw] rounded-lg"

/** An image or video above the whole window. */
export function MediaLightbox({ kind, media, onClose }: MediaLightboxProps) {
  const { src, fileName, filePath } = media
  const focus = useFocusReturn()
  // The content box covers the whole window, so a click beside the media still lands inside the
  // dialog and Radix wouldn't close it. The content's click handler does so, but only if the box
  // itself was hit, not a child.
  return (
    <Radix.Root open onOpenChange={isOpen => isOpen || onClose()}>
      <Radix.Portal>
        <Radix.Overlay className="fixed inset-0 z-40 animate-fade-in bg-black/80 backdrop-blur-sm" />
        <Radix.Content
          aria-describedby={undefined}
          onOpenAutoFocus={() => {
            // Radix fires this event before it moves the focus into the dialog. Any later, the
            // remembered element would be one inside the lightbox.
            focus.remember()
            announce(fileName)
          }}
          onCloseAutoFocus={focus.giveBack}
          onClick={event => event.target === event.currentTarget && onClose()}
          className="fixed inset-0 z-40 flex flex-col items-center justify-center gap-3 outline-none"
        >
          <Radix.Title className="sr-only">{fileName}</Radix.Title>
          {kind === "video" ? (
            // biome-ignore lint/a11y/useMediaCaption: nobody has written any.
            <video src={src} controls autoPlay playsInline className={size} />
          ) : (
            <img src={src} alt={fileName} className={cx("image-background", size)} />
          )}
          <div className="flex gap-1.5">
            {filePath && (
              <LightboxButton icon={FolderOpen} label="在文件夹中显示" onClick={() => revealPath(filePath)} />
            )}
            <DownloadButton media={media} />
            <LightboxButton icon={X} label="关闭" onClick={onClose} />
          </div>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

interface LightboxButtonProps {
  icon: LucideIcon
  label: string
  onClick: () => void
}

/** Uses the `title` attribute: a tooltip would handle the first Escape itself, and the lightbox would stay open. */
const LightboxButton = ({ icon: Icon, label, onClick }: LightboxButtonProps) => (
  <Button variant="outline" size="icon" title={label} aria-label={label} onClick={onClick}>
    <Icon size={14} aria-hidden />
  </Button>
)
