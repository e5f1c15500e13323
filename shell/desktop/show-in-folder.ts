import { dirname, resolve } from "node:path"
import { pathToFileURL } from "node:url"
import { openWithDesktop } from "./open-with-desktop.ts"
import { connectSessionBus } from "./session-bus.ts"

/** Selects the item in the file manager. If that isn't supported, opens the folder. */
export async function showInFolder(path: string): Promise<void> {
  const item = resolve(path)
  try {
    await selectInFileManager(pathToFileURL(item).href)
  } catch {
    await openWithDesktop(dirname(item))
  }
}

async function selectInFileManager(url: string): Promise<void> {
  const bus = await connectSessionBus()
  try {
    const { Message } = await import("@jellybrick/dbus-next")
    await bus.call(
      new Message({
        destination: "org.freedesktop.FileManager1",
        path: "/org/freedesktop/FileManager1",
        interface: "org.freedesktop.FileManager1",
        member: "ShowItems",
        signature: "ass",
        body: [[url], ""],
      }),
    )
  } finally {
    bus.disconnect()
  }
}
