import { expect, test } from "vitest"
import { isPressed, keysText } from "./accelerators.ts"

const press = (key: string, code: string, ...held: string[]) => ({
  type: "keyDown" as const,
  key,
  code,
  control: held.includes("control"),
  shift: held.includes("shift"),
  alt: held.includes("alt"),
  meta: held.includes("meta"),
})

test.each([
  ["CmdOrCtrl+N", press("n", "KeyN", "control"), true],
  ["CmdOrCtrl+N", press("N", "KeyN", "control", "shift"), false],
  ["CmdOrCtrl+N", press("n", "KeyN"), false],
  ["Ctrl+Shift+R", press("R", "KeyR", "control", "shift"), true],
  ["Ctrl+,", press(",", "Comma", "control"), true],
  ["F11", press("F11", "F11"), true],
  // Russian, French and Dvorak keyboards.
  ["CmdOrCtrl+N", press("т", "KeyN", "control"), true],
  ["CmdOrCtrl+3", press('"', "Digit3", "control"), true],
  ["CmdOrCtrl+N", press("b", "KeyN", "control"), false],
])("whether %s matches the key press %j: %s", (accelerator, input, expected) => {
  expect(isPressed(accelerator, input)).toBe(expected)
})

test("the menu names the keys as the keyboard does", () => {
  expect(["CmdOrCtrl+Shift+I", "Ctrl+Plus", "F11"].map(keysText)).toEqual(["Ctrl+Shift+I", "Ctrl++", "F11"])
})
