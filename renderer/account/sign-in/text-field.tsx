/*
 * Combines a labelled field, its fault and an input, and can place a control such as the send
 * button beside the input.
 */
import type { ReactNode } from "react"
import { Field } from "../../ui/field.tsx"
import { Input, type InputProps } from "../../ui/input.tsx"
import type { FieldError } from "../../ui/use-form-errors.ts"

/**
 * The input's own `onChange` is left out because callers get the text, not the event.
 */
interface TextFieldProps extends Omit<InputProps, "onChange"> {
  label: string
  fault?: FieldError
  onChange: (value: string) => void
  /** Shown beside the input. */
  beside?: ReactNode
}

/**
 * The caller's props are spread after `control`, so they win where both set the same one. `fault`
 * may be undefined, which spreads to nothing.
 */
export const TextField = ({ label, fault, onChange, beside, ...input }: TextFieldProps) => (
  <Field {...fault} label={label}>
    {control => (
      <span className="flex gap-2">
        <Input {...control} {...input} onChange={event => onChange(event.target.value)} />
        {beside}
      </span>
    )}
  </Field>
)
