import { Message, type MessageBus, type Variant } from "@jellybrick/dbus-next"
import type { FileDialogOptions } from "./file-dialog.ts"
import { portalOptions } from "./portal-options.ts"

const portal = "org.freedesktop.portal.Desktop"
const portalPath = "/org/freedesktop/portal/desktop"
const fileChooser = "org.freedesktop.portal.FileChooser"
/** Since then it chooses folders; before, it would offer files in their place. */
const neededVersion = 3
const daemon = "org.freedesktop.DBus"

export interface PortalAnswer {
  /** 0: the user has chosen, 1: canceled. 2: it ended otherwise, as when it can't be shown; for some, when closed. */
  status: number
  uris: string[]
  /** The kind of file that was set. */
  filter?: string
}

/** Has the desktop show its file dialog, which closes with the connection. Answers before the user does. */
export async function askPortal(
  bus: MessageBus,
  options: FileDialogOptions,
): Promise<{ answer: Promise<PortalAnswer> }> {
  const call = (destination: string, path: string, member: string, signature: string, ...body: unknown[]) => {
    const [, name = "", method] = /^(.*)\.(.*)$/.exec(member)!
    return bus.call(new Message({ destination, path, interface: name, member: method, signature, body }))
  }
  const property = `${daemon}.Properties.Get`
  const reply = await call(portal, portalPath, property, "ss", fileChooser, "version")
  const [version] = reply!.body as [Variant<number>]
  if (version.value < neededVersion) throw new Error(`Its version is ${version.value}.`)

  const { promise: answer, resolve } = Promise.withResolvers<PortalAnswer>()
  const request = `${portalPath}/request/${bus.name!.slice(1).replaceAll(".", "_")}/tessro`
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
