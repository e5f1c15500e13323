import { useState } from "react"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { Checkbox } from "../../ui/checkbox.tsx"
import { ChoiceCards } from "../../ui/choice-cards.tsx"
import { Disclosure } from "../../ui/disclosure.tsx"
import { Field } from "../../ui/field.tsx"
import { Input, Textarea } from "../../ui/input.tsx"
import { LinkButton } from "../../ui/link-button.tsx"
import { PasswordInput } from "../../ui/password-input.tsx"
import { Select } from "../../ui/select.tsx"

const protocols = [
  { value: "completions", label: "OpenAI Completions" },
  { value: "messages", label: "Anthropic Messages" },
]

/** The parts of a dialog with fields. */
export function Forms() {
  const [protocol, setProtocol] = useState("completions")
  const [ticked, setTicked] = useState(true)
  return (
    <div className="flex max-w-[467px] flex-col gap-3.5">
      <Field label="Display Name" required help="It stands in the list of models.">
        {control => <Input {...control} defaultValue="Hosting partner" />}
      </Field>
      <Field label="Protocol">
        {control => <Select {...control} options={protocols} value={protocol} onChange={setProtocol} />}
      </Field>
      <Field label="API Key" error="Invalid API key: This token was revoked on 12 December.">
        {control => (
          <div className="flex gap-2">
            <PasswordInput {...control} defaultValue="nl-7c1e09f24ab85d3367e0" />
            <Button variant="outline">Validate</Button>
          </div>
        )}
      </Field>
      <Disclosure label="Advanced configuration">
        <Field label="Fallback models" help="One a line.">
          {({ invalid, ...control }) => <Textarea {...control} invalid={invalid} />}
        </Field>
        <div className="mt-3 space-y-1">
          <Checkbox checked={ticked} onChange={setTicked}>
            Workshop server
          </Checkbox>
          <Checkbox checked={false} disabled onChange={setTicked}>
            Anna's subscription
          </Checkbox>
        </div>
      </Disclosure>
      <p className="text-[13px] text-muted">
        Custom <LinkButton>Change provider</LinkButton>
      </p>
    </div>
  )
}

export function Choices() {
  const [vendor, setVendor] = useState("anthropic")
  const [delivery, setDelivery] = useState("none")
  return (
    <div className="flex max-w-[467px] flex-col gap-4">
      <ChoiceCards
        aria-label="Provider"
        value={vendor}
        onChange={setVendor}
        className="grid-cols-3"
        options={[
          { value: "anthropic", label: "Anthropic" },
          { value: "openai", label: "OpenAI" },
          { value: "other", label: "Not available", disabled: true },
        ]}
      />
      <ChoiceCards
        aria-label="Delivery"
        value={delivery}
        onChange={setDelivery}
        className="grid-cols-2"
        options={[
          { value: "none", label: "In Tessro only", description: "Run the task and keep the result." },
          { value: "external", label: "External channel", description: "Send the final result." },
        ]}
      />
    </div>
  )
}

export function Callouts() {
  return (
    <div className="flex max-w-[467px] flex-col gap-2">
      <Callout tone="info" title="A new version is ready" />
      <Callout tone="ok" title="Credentials verified">
        Bot: @oakline_delivery_bot
      </Callout>
      <Callout tone="warn" title="Not saved yet" action={<LinkButton>Save</LinkButton>} />
      <Callout tone="danger" title="Environment issue detected">
        The gateway's folder can't be written.
      </Callout>
    </div>
  )
}
