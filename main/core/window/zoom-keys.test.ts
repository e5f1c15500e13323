import { expect, test } from "vitest"
import { cancellableEvent } from "../../../shell/cancellable-event.ts"
import { BrowserWindow } from "../../../shell/fake-shell.ts"
import { installZoomShortcuts } from "./zoom-keys.ts"

const ctrl = {
  type: "keyDown",
  key: "",
  code: "",
  control: true,
  meta: false,
  alt: false,
  shift: false,
} as const

test.each([
  [{ ...ctrl, key: "=" }, 3, true],
  [{ ...ctrl, key: "*", code: "Equal" }, 3, true],
  [{ ...ctrl, control: false, meta: true, key: "-" }, 1, true],
  [{ ...ctrl, code: "Numpad0" }, 0, true],
  [{ ...ctrl, type: "keyUp" as const, key: "=" }, 2, true],
  [{ ...ctrl, alt: true, key: "=" }, 2, false],
  [{ ...ctrl, control: false, key: "=" }, 2, false],
  [{ ...ctrl, key: "a" }, 2, false],
])("the keys %o set the zoom level from 2 to %i", (input, level, consumed) => {
  const { webContents } = new BrowserWindow()
  installZoomShortcuts(webContents)
  webContents.setZoomLevel(2)
  const event = cancellableEvent()
  webContents.emit("before-input-event", event, input)
  expect([webContents.getZoomLevel(), event.defaultPrevented]).toEqual([level, consumed])
})
