import { expect, test } from "vitest"
import type { Tray } from "./tray.ts"
import { TrayMenu } from "./tray-menu.ts"

test("the desktop is told what it can ask the tray's menu", () => {
  const { method } = new TrayMenu({ menu: { items: [] } } as unknown as Tray).$introspect()
  expect(method).toContainEqual(expect.objectContaining({ $: { name: "GetLayout" } }))
})
