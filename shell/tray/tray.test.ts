/*
 * Runs a `Tray` against a private bus on which the test plays the desktop. The icon registers with
 * the test's watcher, which yields the bus name for all further calls. Through that name the test
 * reads the icon's properties and the menu's layout, then clicks an entry of a submenu by the id
 * found there.
 */
import { Message, Variant } from "@jellybrick/dbus-next"
import sharp from "sharp"
import { expect, test } from "vitest"
import { startPrivateBus } from "../desktop/testing/private-bus.ts"
import { nativeImage } from "../image/native-image.ts"
import { BusObject } from "./bus-object.ts"
import type { Layout } from "./menu-layout.ts"
import { statusItemPath } from "./status-item.ts"
import { Tray } from "./tray.ts"
import { menuPath } from "./tray-menu.ts"

const desktop = await startPrivateBus()

/** Plays the part of the desktop where icons register. */
class Watcher extends BusObject {
  readonly registered = Promise.withResolvers<string>()
  RegisterStatusNotifierItem(name: string): void {
    this.registered.resolve(name)
  }
}
Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: "s" } } })

test.skipIf(!desktop)("the tray registers its icon, and handles a click in its menu", async () => {
  const icon = sharp({ create: { width: 2, height: 1, channels: 3, background: "#f00" } }).png()
  const tray = new Tray(await nativeImage.createFromBuffer(await icon.toBuffer()))
  const settings = Promise.withResolvers<void>()
  const submenu = [{ label: "Open Settings", click: settings.resolve }]
  tray.setContextMenu({ items: [{ type: "separator" }, { label: "Quick Actions", submenu }] })

  const watcher = new Watcher("org.kde.StatusNotifierWatcher")
  // Exported before the name is requested, so the object exists when the icon's call arrives.
  desktop!.export("/StatusNotifierWatcher", watcher)
  await desktop!.requestName("org.kde.StatusNotifierWatcher", 0)
  const destination = await watcher.registered.promise
  const call = async (path: string, target: string, member: string, signature: string, ...body: unknown[]) =>
    (await desktop!.call(new Message({ destination, path, interface: target, member, signature, body })))!
      .body

  const [item] = (await call(
    statusItemPath,
    "org.freedesktop.DBus.Properties",
    "GetAll",
    "s",
    "org.kde.StatusNotifierItem",
  )) as [Record<string, Variant>]
  // Each opaque red pixel is ff0000ff as RGBA, and ffff0000 with the opacity moved to the front.
  expect(item.IconPixmap!.value).toEqual([[2, 1, Buffer.from("ffff0000ffff0000", "hex")]])

  expect(item.Menu!.value).toBe(menuPath)
  const [, menu] = await call(menuPath, "com.canonical.dbusmenu", "GetLayout", "iias", 0, -1, [])
  const [, actions] = (menu as Layout)[2]
  // The separator has id 1 and "Quick Actions" 2, so this entry, its first child, has 3.
  const [id, properties] = actions!.value[2][0]!.value
  expect(properties.label!.value).toBe("Open Settings")
  await call(menuPath, "com.canonical.dbusmenu", "Event", "isvu", id, "clicked", new Variant("s", ""), 0)
  // Resolves only if the event ran the entry's `click`; otherwise the test times out.
  await settings.promise
  tray.destroy()
})
