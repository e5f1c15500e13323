import type { KeyInput } from "../types.ts"

type Modifier = "control" | "shift" | "alt" | "meta"

const modifierNames: Record<string, Modifier> = {
  cmdorctrl: "control",
  commandorcontrol: "control",
  ctrl: "control",
  control: "control",
  shift: "shift",
  alt: "alt",
  option: "alt",
  altgr: "alt",
  cmd: "meta",
  command: "meta",
  super: "meta",
  meta: "meta",
}
const shownNames: Record<Modifier, string> = { control: "Ctrl", shift: "Shift", alt: "Alt", meta: "Super" }

function parse(accelerator: string): { modifiers: Modifier[]; key: string } {
  const names = accelerator.split("+")
  const key = names.pop()!
  return { modifiers: names.map(name => modifierNames[name.toLowerCase()]!), key: key === "Plus" ? "+" : key }
}

/** Whether the event has the keys of the accelerator, on any keyboard layout. */
export function isPressed(accelerator: string, input: KeyInput): boolean {
  const { modifiers, key } = parse(accelerator)
  const fits = (["control", "shift", "alt", "meta"] as const).every(
    modifier => input[modifier] === modifiers.includes(modifier),
  )
  return fits && pressedKeys(input).includes(key.toLowerCase())
}

/**
 * The key's character counts, and for some its position, too: digits, which French keyboards type only with Shift, and
 * letters where the layout has no Latin ones.
 */
function pressedKeys({ key, code }: KeyInput): string[] {
  const [, letter, digit] = /^(?:Key([A-Z])|(?:Digit|Numpad)(\d))$/.exec(code) ?? []
  const place = digit ?? (/^[\x20-\x7e]/.test(key) ? undefined : letter)
  return place ? [key.toLowerCase(), place.toLowerCase()] : [key.toLowerCase()]
}

/** Returns what the menu shows, for example "Ctrl+N". */
export function keysText(accelerator: string): string {
  const { modifiers, key } = parse(accelerator)
  return [...modifiers.map(modifier => shownNames[modifier]), key].join("+")
}
