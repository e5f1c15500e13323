import { useRef } from "react"
import { useScrollAnchor } from "../../chat-view/transcript/use-scroll-anchor.ts"
import type { AcpMessageSegment } from "../timeline/types.ts"
import { AcpMessagePartView } from "./message-part.tsx"

/** Images that arrived long after the tool call that requested them, or why there are none: see `imagesByCall`. */
export function LateImages({ items }: { items?: readonly AcpMessageSegment[] }) {
  const whole = useRef<HTMLDivElement>(null)
  useScrollAnchor(whole, items)
  return (
    <div ref={whole}>
      {items?.map(({ id, parts }) => (
        <div
          key={id}
          data-testid="acp-assistant-message"
          data-acp-item-id={id}
          className="flex flex-col gap-[12px] pt-[12px]"
        >
          {parts.map((part, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the images of a message keep their order.
            <AcpMessagePartView key={index} part={part} tone="assistant" />
          ))}
        </div>
      ))}
    </div>
  )
}
