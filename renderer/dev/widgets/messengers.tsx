import { useState } from "react"
import { ChannelConfigDialog } from "../../pages/channels/dialog/config-dialog.tsx"
import { Button } from "../../ui/button.tsx"
import { WidgetRow } from "./controls.tsx"

/** The dialog as it opens when no messenger has been chosen. */
export function Messengers() {
  const [opening, setOpening] = useState(0)
  const [isOpen, setOpen] = useState(false)
  const choose = () => {
    setOpening(opening + 1)
    setOpen(true)
  }
  return (
    <WidgetRow>
      <Button variant="outline" onClick={choose}>
        Connect a messenger
      </Button>
      <ChannelConfigDialog
        key={opening}
        open={isOpen}
        configuredTypes={["telegram"]}
        onClose={() => setOpen(false)}
        onChannelSaved={() => {}}
      />
    </WidgetRow>
  )
}
