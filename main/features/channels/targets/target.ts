import type { DeliveryTarget } from "../../../../common/host/channels.ts"

/**
 * `value` is the recipient in the form that the gateway delivers to. `name` is the name of the person or group, if
 * known.
 */
export function deliveryTarget(value: string, kind: string, name = ""): DeliveryTarget {
  const shown = name.trim()
  return { value, label: shown && shown !== value ? `${shown} (${value})` : value, kind }
}

/** Returns a filter for what the user has typed. `query` must be in lower case. */
export const matching =
  (query = "") =>
  ({ label, value }: DeliveryTarget): boolean =>
    [label, value].some(text => text.toLowerCase().includes(query))

/**
 * Removes duplicates. The configuration has only the ids of recipients, so their names are taken from the duplicates.
 */
export function mergeDuplicates<Target extends DeliveryTarget>(targets: Target[]): Target[] {
  const found = new Map<string, Target>()
  for (const target of targets) {
    const { value, label } = target
    const first = found.get(value) ?? target
    if (value) found.set(value, first.label === value ? { ...first, label } : first)
  }
  return [...found.values()]
}
