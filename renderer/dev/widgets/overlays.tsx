import { Copy, Pencil, Trash2 } from "lucide-react"
import { useState } from "react"
import { toast } from "sonner"
import { Button } from "../../ui/button.tsx"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { Dialog } from "../../ui/dialog.tsx"
import { DropdownMenu, MenuCheckItem, MenuItem, MenuLabel, MenuSeparator } from "../../ui/dropdown-menu.tsx"
import { Input } from "../../ui/input.tsx"
import { SearchInput } from "../../ui/search-input.tsx"
import { Select } from "../../ui/select.tsx"
import { SideSheet } from "../../ui/side-sheet.tsx"
import { Tooltip } from "../../ui/tooltip.tsx"
import { WidgetRow } from "./controls.tsx"

export function Menus() {
  const [checked, setChecked] = useState(true)
  const [confirming, setConfirming] = useState(false)
  return (
    <WidgetRow>
      <DropdownMenu trigger={<Button variant="outline">Menu</Button>}>
        <MenuLabel>Task</MenuLabel>
        <MenuItem icon={Pencil}>Rename</MenuItem>
        <MenuItem icon={Copy} disabled>
          Copy
        </MenuItem>
        <MenuCheckItem checked={checked} onCheckedChange={setChecked}>
          Notify me
        </MenuCheckItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} onSelect={() => setConfirming(true)}>
          Delete
        </MenuItem>
      </DropdownMenu>
      <ConfirmDialog
        open={confirming}
        title="Delete the task?"
        message="It will not run again."
        variant="destructive"
        onConfirm={() => setConfirming(false)}
        onCancel={() => setConfirming(false)}
      />
      <Tooltip label="A short word on what this does">
        <Button variant="ghost">Tooltip</Button>
      </Tooltip>
    </WidgetRow>
  )
}

type Opened = "dialog" | "sheet" | "confirm" | "slow" | "failing"

const confirmations = {
  confirm: { title: "Leave without saving?", message: "Your changes will be lost." },
  slow: { title: "Delete “Morning brief”?", message: "The work ends with the event “finish-the-work”." },
  failing: { title: "Delete “Weekly report”?", message: "This one always fails." },
}

const waitForEvent = (event: string) =>
  new Promise(finished => addEventListener(event, finished, { once: true }))

/** Opens a second dialog while the work of the first one is still running. */
function TwoConfirmations() {
  const [shown, setShown] = useState<"First" | "Second" | null>(null)
  const confirm = async () => {
    if (shown === "Second") await waitForEvent("finish-the-work")
    setShown(null)
    if (shown === "Second") return
    setTimeout(() => setShown("Second"))
    await waitForEvent("finish-the-first-work")
  }
  return (
    <>
      <Button variant="outline" onClick={() => setShown("First")}>
        Two questions
      </Button>
      <ConfirmDialog
        open={shown !== null}
        title={`${shown} question`}
        message="Go on?"
        confirmLabel="Go on"
        onConfirm={confirm}
        onCancel={() => setShown(null)}
      />
    </>
  )
}

export function Dialogs() {
  const [opened, setOpened] = useState<Opened | null>(null)
  const [words, setWords] = useState("")
  const close = () => setOpened(null)
  const shown = opened && opened in confirmations ? (opened as keyof typeof confirmations) : null
  const work = async () => {
    if (shown === "failing") throw new Error("The task is still running.")
    await waitForEvent("finish-the-work")
    close()
  }
  return (
    <WidgetRow>
      <Button variant="outline" onClick={() => setOpened("dialog")}>
        Dialog
      </Button>
      <Button variant="outline" onClick={() => setOpened("sheet")}>
        Side sheet
      </Button>
      <Button variant="outline" onClick={() => setOpened("confirm")}>
        Question
      </Button>
      <Button variant="outline" onClick={() => setOpened("slow")}>
        Question with slow work
      </Button>
      <Button variant="outline" onClick={() => setOpened("failing")}>
        Question with failing work
      </Button>

      <Dialog
        open={opened === "dialog"}
        onClose={close}
        title="New task"
        description="Let an agent work on a schedule and send you the result."
        footer={
          <>
            <Button variant="outline" onClick={close}>
              Cancel
            </Button>
            <Button onClick={() => toast.success("Task saved")}>Save</Button>
          </>
        }
      >
        <TaskForm />
      </Dialog>
      <SideSheet
        open={opened === "sheet"}
        onClose={close}
        title="Morning brief"
        description="Last run: today"
      >
        <SearchInput value={words} onChange={setWords} placeholder="Search runs" className="mb-3" />
        <TaskForm />
      </SideSheet>
      <ConfirmDialog
        open={shown !== null}
        title={shown ? confirmations[shown].title : ""}
        message={shown ? confirmations[shown].message : ""}
        confirmLabel={shown === "confirm" ? undefined : "Delete"}
        variant={shown === "confirm" ? "default" : "destructive"}
        onConfirm={shown === "confirm" ? close : work}
        onCancel={close}
        onError={error => toast.error((error as Error).message)}
      />
      <TwoConfirmations />
    </WidgetRow>
  )
}

function TaskForm() {
  const [agent, setAgent] = useState("main")
  return (
    <div className="space-y-3">
      <Input placeholder="Name" aria-label="Name" />
      <Select
        value={agent}
        onChange={setAgent}
        aria-label="Agent"
        options={[
          { value: "main", label: "Main agent" },
          { value: "research", label: "Research" },
        ]}
      />
    </div>
  )
}

export function Toasts() {
  return (
    <WidgetRow>
      {(["success", "info", "warning", "error", "message"] as const).map(kind => (
        <Button
          key={kind}
          variant="outline"
          onClick={() =>
            toast[kind](`A toast of kind ${kind}`, {
              description: "With a second line below",
              duration: Number.POSITIVE_INFINITY,
            })
          }
        >
          {kind}
        </Button>
      ))}
    </WidgetRow>
  )
}
