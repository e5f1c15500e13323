import { useRef } from "react"
import { useScrollAnchor } from "../../chat-view/transcript/use-scroll-anchor.ts"
import type { AcpMessageSegment } from "../timeline/types.ts"
import { AcpMessagePartView } from "./message-part.tsx"

/** The images that a tool call has requested, or why there are none. */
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
            // biome-ignore lint/suspicious/noArrayIndexKey: the pictures of a delivery keep their order.
            <AcpMessagePartView key={index} part={part} tone="assistant" />
          ))}
        </div>
      ))}
    </div>
  )
}
