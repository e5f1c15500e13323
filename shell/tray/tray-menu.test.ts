/*
 * Checks that the introspection of a `TrayMenu` lists `GetLayout`, with a stub tray whose menu is
 * empty.
 */
import { expect, test } from "vitest"
import type { Tray } from "./tray.ts"
import { TrayMenu } from "./tray-menu.ts"

test("the tray's menu tells the desktop its D-Bus methods (introspection)", () => {
  const { method } = new TrayMenu({ menu: { items: [] } } as unknown as Tray).$introspect()
  expect(method).toContainEqual(expect.objectContaining({ $: { name: "GetLayout" } }))
})
