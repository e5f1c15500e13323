/*
 * Shows the user's picture, or a circle with the initial if there is no picture or it fails to
 * load.
 */
import { useState } from "react"
import { cx } from "../../ui/cx.ts"

interface AccountAvatarProps {
  initial: string
  avatar: string
  size?: "md" | "sm"
}

export function AccountAvatar({ initial, avatar, size = "md" }: AccountAvatarProps) {
  const [hasFailed, setFailed] = useState(false)
  // Both variants share these classes. In a low window the 26px circle gets 5px of margin on each
  // side, so it still takes up 36px and the text beside it doesn't move.
  const shape = cx(
    "shrink-0 rounded-full",
    size === "md"
      ? "size-[36px] text-[14px] low:mx-[5px] low:size-[26px] low:text-[12px]"
      : "size-[32px] text-[13px]",
  )
  if (avatar && !hasFailed) {
    return (
      <img
        src={avatar}
        alt=""
        draggable={false}
        onError={() => setFailed(true)}
        className={cx(shape, "object-cover")}
      />
    )
  }
  // Hidden from screen readers, to match the empty alt text of the picture.
  return (
    <span
      aria-hidden
      className={cx(shape, "flex items-center justify-center bg-accent-soft font-semibold text-accent")}
    >
      {initial}
    </span>
  )
}
