/*
 * Puts a tray icon on the session bus and returns a handle for later changes. `publish` connects,
 * exports the icon and its menu, claims a bus name and announces it to the tray's watcher, in this
 * order. The name is announced again whenever a watcher appears, until `end` closes the
 * connection.
 */
import { Message, type MessageBus } from "@jellybrick/dbus-next"
import { connectSessionBus } from "../desktop/session-bus.ts"
import { toPixmap } from "./pixmap.ts"
import { StatusItem, statusItemPath } from "./status-item.ts"
import type { TrayIcon } from "./tray-icon.ts"
import { menuPath, TrayMenu } from "./tray-menu.ts"

export interface PublishedTray {
  toolTipChanged(): void
  menuChanged(): void
  end(): void
}

const watcher = "org.kde.StatusNotifierWatcher"
let published = 0

/** Publishes the icon on the session bus. The desktop's tray finds it there, even one that starts later. */
export async function publish(tray: TrayIcon): Promise<PublishedTray> {
  const [bus, icon] = await Promise.all([connectSessionBus(), toPixmap(tray.image)])
  const name = `org.kde.StatusNotifierItem-${process.pid}-${++published}`
  const item = new StatusItem(tray, icon)
  const menu = new TrayMenu(tray)
  bus.export(statusItemPath, item)
  bus.export(menuPath, menu)
  // Comes after the exports, since a tray may read the objects as soon as it learns the name.
  await bus.requestName(name)
  await registerWithEachWatcher(bus, name)
  return {
    toolTipChanged: () => item.NewToolTip(),
    menuChanged: () => menu.changed(),
    end: () => bus.disconnect(),
  }
}

async function registerWithEachWatcher(bus: MessageBus, name: string): Promise<void> {
  const register = () =>
    bus
      .call(
        new Message({
          destination: watcher,
          path: "/StatusNotifierWatcher",
          interface: watcher,
          member: "RegisterStatusNotifierItem",
          signature: "s",
          body: [name],
        }),
      )
      // This desktop has no tray, or the tray hasn't started yet.
      .catch(() => {})

  bus.on("message", ({ member, body }) => {
    // `body` has the name, its old owner and its new one. The last is empty when the watcher went
    // away, and then there is nobody to register with.
    if (member === "NameOwnerChanged" && body[0] === watcher && body[2]) register()
  })
  await bus.call(
    new Message({
      destination: "org.freedesktop.DBus",
      path: "/org/freedesktop/DBus",
      interface: "org.freedesktop.DBus",
      member: "AddMatch",
      signature: "s",
      body: [`type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${watcher}'`],
    }),
  )
  // Runs after the subscription, so a watcher that starts in between isn't missed.
  await register()
}
