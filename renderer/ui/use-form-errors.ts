import { useEffect, useId, useState } from "react"

/** What a field needs so that it can be found and marked. */
export interface FieldError {
  id: string
  error?: string | false
}

/**
 * Shows what keeps a form from being submitted: for each field, `errors` holds a text or false. Nothing is marked until
 * somebody tries to submit the form. Then the first invalid field gets the focus, and shows its text until it is valid.
 */
export function useFormErrors<Name extends string>(errors: Partial<Record<Name, string | false>>) {
  const id = useId()
  /** A new object for each attempt, so that the same field gets the focus again. */
  const [marked, setMarked] = useState<{ name: Name }>()
  useEffect(() => {
    const field = marked && document.getElementById(`${id}-${marked.name}`)
    // A field without any choices can't get the focus, but it can be scrolled into view.
    field?.scrollIntoView({ block: "nearest" })
    field?.focus()
  }, [marked, id])
  return {
    of: (name: Name): FieldError => ({ id: `${id}-${name}`, error: marked?.name === name && errors[name] }),
    /** Marks the first invalid field, of these or of all, and returns its text. */
    find(names = Object.keys(errors) as Name[]): string | undefined {
      const name = names.find(each => errors[each])
      setMarked(name && { name })
      return (name && errors[name]) || undefined
    },
    /** Marks this field, or none. */
    mark: (name?: Name) => setMarked(name && { name }),
  }
}
