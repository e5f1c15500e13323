import type { DeliveryTarget } from "../../../../common/host/channels.ts"

/** `value` as the gateway's delivery takes it; the name of the person or group where it is known. */
export function deliveryTarget(value: string, kind: string, name = ""): DeliveryTarget {
  const shown = name.trim()
  return { value, label: shown && shown !== value ? `${shown} (${value})` : value, kind }
}

/** The filter for what the user has typed, in small letters. */
export const matching =
  (query = "") =>
  ({ label, value }: DeliveryTarget): boolean =>
    [label, value].some(text => text.toLowerCase().includes(query))

/** Settings name people by their ids alone: what they are called is taken from whoever knows it. */
export function firstOfEachValue<Target extends DeliveryTarget>(targets: Target[]): Target[] {
  const found = new Map<string, Target>()
  for (const target of targets) {
    const { value, label } = target
    const first = found.get(value) ?? target
    if (value) found.set(value, first.label === value ? { ...first, label } : first)
  }
  return [...found.values()]
}
