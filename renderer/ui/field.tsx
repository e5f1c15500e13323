import { type ReactNode, useId } from "react"

/** The attributes by which a control is named and described by its field. */
export interface FieldControl {
  id: string
  "aria-labelledby": string
  "aria-describedby"?: string
  invalid: boolean
}

export interface FieldProps {
  label: ReactNode
  /** Whether the field has to be filled in. */
  required?: boolean
  help?: ReactNode
  /** What is wrong with the value. Replaces the help. */
  error?: ReactNode
  className?: string
  /** The id of the control. */
  id?: string
  /** Renders the control: `{control => <Input {...control} />}`. */
  children: (control: FieldControl) => ReactNode
}

/** A control with its name above, and its help or an error below. */
export function Field({ label, required, help, error, className, id: ownId, children }: FieldProps) {
  const madeId = useId()
  const id = ownId ?? madeId
  const [labelId, noteId] = [`${id}-label`, `${id}-note`]
  const note = error || help
  return (
    <div className={className}>
      <label id={labelId} htmlFor={id} className="mb-1 block text-[13px] font-medium">
        {label}
        {required && (
          <span aria-hidden className="text-muted">
            {" *"}
          </span>
        )}
      </label>
      {children({
        id,
        "aria-labelledby": labelId,
        ...(note && { "aria-describedby": noteId }),
        invalid: Boolean(error),
      })}
      {error ? (
        <p id={noteId} role="alert" className="mt-1 text-pretty text-[13px] text-danger wrap-anywhere">
          {error}
        </p>
      ) : (
        help && (
          <p id={noteId} className="mt-1 text-[12px] leading-[17px] text-pretty text-muted">
            {help}
          </p>
        )
      )}
    </div>
  )
}
