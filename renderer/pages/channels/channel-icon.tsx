import { isKnownChannel, metaOf } from "./catalog.ts"

/** Hidden from screen readers, since the channel's name always follows. */
export function ChannelIcon({ channelType, size = 13 }: { channelType: string; size?: number }) {
  const icon = isKnownChannel(channelType) ? metaOf(channelType).icon : "💬"
  if (typeof icon === "string") {
    return (
      <span aria-hidden className="shrink-0 leading-none grayscale" style={{ fontSize: size - 1 }}>
        {icon}
      </span>
    )
  }
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" aria-hidden className="shrink-0">
      <path d={icon.path} />
    </svg>
  )
}
