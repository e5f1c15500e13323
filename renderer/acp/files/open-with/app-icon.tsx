import { AppWindow } from "lucide-react"
import { useState } from "react"

const maxIconLength = 65_536
const pngDataUrl = /^data:image\/png;base64,[a-z\d+/]+={0,2}$/i

/** The program's own icon, or a generic one. */
export function OpenWithAppIcon({ iconDataUrl }: { iconDataUrl?: string }) {
  const [failed, setFailed] = useState<string>()
  const isUsable = iconDataUrl && iconDataUrl.length <= maxIconLength && pngDataUrl.test(iconDataUrl)
  if (!isUsable || iconDataUrl === failed) {
    return (
      <AppWindow
        size={15}
        aria-hidden
        data-testid="acp-attachment-open-with-generic-icon"
        className="shrink-0 text-muted"
      />
    )
  }
  return (
    <img
      src={iconDataUrl}
      alt=""
      data-testid="acp-attachment-open-with-native-icon"
      onError={() => setFailed(iconDataUrl)}
      className="size-[15px] shrink-0"
    />
  )
}
