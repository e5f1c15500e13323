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
import { Row } from "./controls.tsx"

export function Menus() {
  const [checked, setChecked] = useState(true)
  const [confirming, setConfirming] = useState(false)
  return (
    <Row>
      <DropdownMenu trigger={<Button variant="outline">Menu</Button>}>
        <MenuLabel>Task</MenuLabel>
        <MenuItem icon={Pencil} hint="F2">
          Rename
        </MenuItem>
        <MenuItem icon={Copy} disabled>
          Copy
        </MenuItem>
        <MenuCheckItem checked={checked} onCheckedChange={setChecked}>
          Notify me
        </MenuCheckItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onSelect={() => setConfirming(true)}>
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
    </Row>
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

/** Asks a second question while the work of the first one is still running. */
function TwoQuestions() {
  const [question, setQuestion] = useState<"First" | "Second" | null>(null)
  const confirm = async () => {
    if (question === "Second") await waitForEvent("finish-the-work")
    setQuestion(null)
    if (question === "Second") return
    setTimeout(() => setQuestion("Second"))
    await waitForEvent("finish-the-first-work")
  }
  return (
    <>
      <Button variant="outline" onClick={() => setQuestion("First")}>
        Two questions
      </Button>
      <ConfirmDialog
        open={question !== null}
        title={`${question} question`}
        message="Go on?"
        confirmLabel="Go on"
        onConfirm={confirm}
        onCancel={() => setQuestion(null)}
      />
    </>
  )
}

export function Dialogs() {
  const [opened, setOpened] = useState<Opened | null>(null)
  const [words, setWords] = useState("")
  const close = () => setOpened(null)
  const question = opened && opened in confirmations ? (opened as keyof typeof confirmations) : null
  const work = async () => {
    if (question === "failing") throw new Error("The task is still running.")
    await waitForEvent("finish-the-work")
    close()
  }
  return (
    <Row>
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
        open={question !== null}
        title={question ? confirmations[question].title : ""}
        message={question ? confirmations[question].message : ""}
        confirmLabel={question === "confirm" ? undefined : "Delete"}
        variant={question === "confirm" ? "default" : "destructive"}
        onConfirm={question === "confirm" ? close : work}
        onCancel={close}
        onError={error => toast.error((error as Error).message)}
      />
      <TwoQuestions />
    </Row>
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
    <Row>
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
    </Row>
  )
}
