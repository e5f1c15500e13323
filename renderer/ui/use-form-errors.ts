import { useEffect, useId, useState } from "react"

/** What a field takes to be found and marked. */
export interface Fault {
  id: string
  error?: string | false
}

/**
 * What keeps a form from being sent: a text for each field, or false. Nothing is marked until somebody tries to send
 * it. Then the first faulty field gets the focus, and its text until it is right.
 */
export function useFormErrors<Name extends string>(faults: Partial<Record<Name, string | false>>) {
  const id = useId()
  /** A new object for each attempt: the same field gets the focus again. */
  const [marked, setMarked] = useState<{ name: Name }>()
  useEffect(() => {
    const field = marked && document.getElementById(`${id}-${marked.name}`)
    // One without any choice can't take the focus.
    field?.scrollIntoView({ block: "nearest" })
    field?.focus()
  }, [marked, id])
  return {
    of: (name: Name): Fault => ({ id: `${id}-${name}`, error: marked?.name === name && faults[name] }),
    /** Marks the first faulty field, of these or of all, and answers its text. */
    find(names = Object.keys(faults) as Name[]): string | undefined {
      const name = names.find(each => faults[each])
      setMarked(name && { name })
      return (name && faults[name]) || undefined
    },
    /** Marks this field, or none. */
    mark: (name?: Name) => setMarked(name && { name }),
  }
}
