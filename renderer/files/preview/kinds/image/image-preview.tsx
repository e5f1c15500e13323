import { ZoomIn, ZoomOut } from "lucide-react"
import { useLayoutEffect, useState } from "react"
import { cx } from "../../../../ui/cx.ts"
import type { ViewProps } from "../kind.ts"

export default function ImagePreview({ file, content, onFail }: ViewProps<Blob>) {
  const [imageUrl, setImageUrl] = useState<string>()
  const [isFitted, setFitted] = useState(true)
  useLayoutEffect(() => {
    const url = URL.createObjectURL(content)
    setImageUrl(url)
    return () => URL.revokeObjectURL(url)
  }, [content])
  const Icon = isFitted ? ZoomIn : ZoomOut
  const toggle = () => setFitted(!isFitted)
  return (
    <div className="relative h-full">
      <div className={cx("flex h-full overflow-auto p-4", isFitted && "items-center justify-center")}>
        {imageUrl && (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the button beside it does the same.
          <img
            src={imageUrl}
            alt={file.fileName}
            draggable={false}
            onClick={toggle}
            onError={() => onFail("The file is damaged.")}
            className={cx(
              "m-auto image-background",
              isFitted ? "max-h-full max-w-full cursor-zoom-in object-contain" : "max-w-none cursor-zoom-out",
            )}
          />
        )}
      </div>
      <button
        type="button"
        title={isFitted ? "Actual size" : "Zoom out"}
        aria-label={isFitted ? "Actual size" : "Zoom out"}
        onClick={toggle}
        className="absolute top-2 right-2 flex size-[28px] items-center justify-center rounded-full border border-line bg-surface text-muted shadow-card hover:bg-hover hover:text-ink"
      >
        <Icon size={14} aria-hidden />
      </button>
    </div>
  )
}
