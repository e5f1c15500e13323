import { Message, type MessageBus, type Variant } from "@jellybrick/dbus-next"
import type { FileDialogOptions } from "./file-dialog.ts"
import { portalOptions, requestToken } from "./portal-options.ts"

const portal = "org.freedesktop.portal.Desktop"
const portalPath = "/org/freedesktop/portal/desktop"
const fileChooser = "org.freedesktop.portal.FileChooser"
/** The first version that can choose folders. Earlier ones would offer files instead. */
const minVersion = 3
const daemon = "org.freedesktop.DBus"

export interface PortalAnswer {
  /** 0: the user has chosen. 1: cancelled. 2: not shown or ended otherwise; on some desktops, closed. */
  status: number
  uris: string[]
  /** The name of the file filter that was selected. */
  filter?: string
}

/**
 * Opens the desktop's file dialog, which closes with the connection. `answer` resolves when the dialog is closed or the
 * portal ends, and never rejects.
 */
export async function openPortalDialog(
  bus: MessageBus,
  options: FileDialogOptions,
): Promise<{ answer: Promise<PortalAnswer> }> {
  /** `method` has the interface in front: "org.freedesktop.DBus.AddMatch". */
  const call = (destination: string, path: string, method: string, signature: string, ...body: unknown[]) => {
    const [, interfaceName = "", member] = /^(.*)\.(.*)$/.exec(method)!
    return bus.call(new Message({ destination, path, interface: interfaceName, member, signature, body }))
  }
  const property = `${daemon}.Properties.Get`
  const response = await call(portal, portalPath, property, "ss", fileChooser, "version")
  const [version] = response!.body as [Variant<number>]
  if (version.value < minVersion) throw new Error(`Its version is ${version.value}.`)

  const { promise: answer, resolve } = Promise.withResolvers<PortalAnswer>()
  // The portal's own rule for this path.
  const request = `${portalPath}/request/${bus.name!.slice(1).replaceAll(".", "_")}/${requestToken}`
  bus.on("message", ({ path, member, body }) => {
    if (member === "NameOwnerChanged" && body[0] === portal && !body[2]) resolve({ status: 2, uris: [] })
    if (path !== request || member !== "Response") return
    const [status, { uris, current_filter: filter }] = body as [number, Record<string, Variant<string[]>>]
    resolve({ status, uris: (status === 0 && uris?.value) || [], filter: filter?.value[0] })
  })
  for (const rule of [`path='${request}'`, `member='NameOwnerChanged',arg0='${portal}'`]) {
    await call(daemon, "/org/freedesktop/DBus", `${daemon}.AddMatch`, "s", `type='signal',${rule}`)
  }
  const method = `${fileChooser}.${options.mode === "save" ? "SaveFile" : "OpenFile"}`
  await call(portal, portalPath, method, "ssa{sv}", "", options.title, portalOptions(options))
  return { answer }
}
