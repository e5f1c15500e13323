import { Folder, Plus, RefreshCw, Search, Trash2 } from "lucide-react"
import { type ReactNode, useState } from "react"
import { Button } from "../../ui/button.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { Input, Textarea } from "../../ui/input.tsx"
import { Select } from "../../ui/select.tsx"
import { Switch } from "../../ui/switch.tsx"
import { ToggleButtons } from "../../ui/toggle-buttons.tsx"

export function WidgetRow({ children }: { children: ReactNode }) {
  return <div className="mb-3 flex flex-wrap items-center gap-3">{children}</div>
}

export function Buttons() {
  const variants = ["primary", "outline", "ghost", "danger"] as const
  return (
    <>
      {variants.map(variant => (
        <WidgetRow key={variant}>
          <Button variant={variant}>
            <Plus size={15} /> New Task
          </Button>
          <Button variant={variant} size="sm">
            Allow once
          </Button>
          <Button variant={variant} disabled>
            Disabled
          </Button>
          <Button variant={variant} busy>
            Saving
          </Button>
          <IconButton variant={variant} icon={RefreshCw} label="Refresh" />
          <IconButton variant={variant} icon={Trash2} label="Delete" small />
          <IconButton variant={variant} icon={Trash2} label="Delete" disabled />
        </WidgetRow>
      ))}
    </>
  )
}

const models = [
  { value: "", label: "None" },
  { value: "qwen3-coder", label: "qwen3-coder", group: "Local" },
  { value: "llama", label: "A model with a name that is rather long for its place", group: "Local" },
  { value: "old", label: "Not available", group: "Local", disabled: true },
]

export function Fields() {
  const [model, setModel] = useState("qwen3-coder")
  const select = { options: models, value: model, onChange: setModel, className: "max-w-48" }
  return (
    <>
      <WidgetRow>
        <Input icon={Search} placeholder="Search tasks" className="max-w-60" aria-label="Search" />
        <Input defaultValue="With a text" className="max-w-40" aria-label="Text" />
        <Input defaultValue="Invalid" invalid className="max-w-32" aria-label="Invalid" />
        <Input defaultValue="Disabled" disabled className="max-w-32" aria-label="Disabled" />
      </WidgetRow>
      <WidgetRow>
        <Select {...select} aria-label="Model" />
        <Select {...select} value={null} placeholder="Choose a model" invalid aria-label="Invalid" />
        <Select {...select} busy aria-label="Busy" />
        <Select {...select} disabled aria-label="Disabled" />
      </WidgetRow>
      <Textarea placeholder="What should the agent do?" aria-label="Task" />
    </>
  )
}

export function Switches() {
  const [on, setOn] = useState(true)
  const [view, setView] = useState("files")
  return (
    <WidgetRow>
      <Switch checked={on} onChange={setOn} aria-label="Switch" />
      <Switch checked={!on} onChange={value => setOn(!value)} aria-label="Opposite switch" />
      <Switch checked busy onChange={setOn} aria-label="Busy" />
      <Switch checked={false} busy onChange={setOn} aria-label="Busy" />
      <Switch checked disabled onChange={setOn} aria-label="Disabled" />
      <Switch checked={false} disabled onChange={setOn} aria-label="Disabled" />
      <ToggleButtons
        aria-label="View"
        value={view}
        onChange={setView}
        options={[
          { value: "files", label: "Files", icon: Folder },
          { value: "changes", label: "Changes" },
        ]}
      />
      <ToggleButtons
        aria-label="Disabled"
        value="a"
        onChange={setView}
        disabled
        options={[
          { value: "a", label: "One" },
          { value: "b", label: "Two" },
        ]}
      />
    </WidgetRow>
  )
}
