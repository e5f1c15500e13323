import { homedir } from "node:os"
import { fileURLToPath } from "node:url"
import { Message, type MessageBus, Variant } from "@jellybrick/dbus-next"
import type { FileFilter } from "../../common/host/dialog.ts"
import { hasDisplay } from "../browser/display.ts"
import { connectSessionBus } from "../desktop/session-bus.ts"
import type { FileDialogOptions } from "./file-dialog.ts"
import { startingPoint, withExtension } from "./paths.ts"

const portal = "org.freedesktop.portal.Desktop"
const portalPath = "/org/freedesktop/portal/desktop"
const fileChooser = "org.freedesktop.portal.FileChooser"
/** Since then it chooses folders; before, it would offer files in their place. */
const neededVersion = 3
/** The desktop may have to start the portal first. One without a screen of its own never answers. */
const longestStart = 4000
/** Nobody closes a dialog this soon: it could not be shown. */
const soonestNo = 300

let closeOpenOne = () => {}

/**
 * Asks with the desktop's own dialog. Answers the chosen paths, none when the user cancels; undefined where there is
 * no such dialog.
 */
export async function showDesktopDialog(options: FileDialogOptions): Promise<string[] | undefined> {
  // A browser without a screen, as the tests have it, has nobody before another one.
  if (!hasDisplay(process.env)) return undefined
  const bus = await connectSessionBus().catch(() => undefined)
  if (!bus) return undefined
  const { promise: noAnswer, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(() => reject(new Error("The portal doesn't answer.")), longestStart)
  try {
    const answer = await Promise.race([open(bus, options), noAnswer])
    clearTimeout(timer)
    return await answer?.()
  } catch (error) {
    console.warn("The desktop's file dialog can't be shown:", error)
    return undefined
  } finally {
    clearTimeout(timer)
    // A dialog that is still open goes with the connection.
    bus.disconnect()
  }
}

/** Answers a function that waits for the user. */
async function open(bus: MessageBus, options: FileDialogOptions) {
  const call = (destination: string, path: string, member: string, signature: string, ...body: unknown[]) => {
    const [, name = "", method] = /^(.*)\.(.*)$/.exec(member)!
    return bus.call(new Message({ destination, path, interface: name, member: method, signature, body }))
  }
  const version = await call(
    portal,
    portalPath,
    "org.freedesktop.DBus.Properties.Get",
    "ss",
    fileChooser,
    "version",
  )
  if ((version!.body as [Variant<number>])[0].value < neededVersion) return undefined

  // The page isn't blocked meanwhile. A dialog that has got lost behind other windows is replaced.
  closeOpenOne()
  const { promise: answered, resolve } = Promise.withResolvers<string[] | undefined>()
  closeOpenOne = () => resolve([])
  const request = `${portalPath}/request/${bus.name!.slice(1).replaceAll(".", "_")}/tessro`
  const begin = Date.now()
  bus.on("message", ({ path, member, body }) => {
    if (member === "NameOwnerChanged" && body[0] === portal && !body[2]) resolve([])
    if (path !== request || member !== "Response") return
    const [status, { uris }] = body as [number, { uris: Variant<string[]> }]
    if (status === 2 && Date.now() - begin < soonestNo) resolve(undefined)
    else resolve(status === 0 ? uris.value : [])
  })
  const bell = "org.freedesktop.DBus"
  for (const rule of [`path='${request}'`, `member='NameOwnerChanged',arg0='${portal}'`]) {
    await call(bell, "/org/freedesktop/DBus", `${bell}.AddMatch`, "s", `type='signal',${rule}`)
  }
  const method = options.mode === "save" ? "SaveFile" : "OpenFile"
  await call(portal, portalPath, `${fileChooser}.${method}`, "ssa{sv}", "", options.title, wishes(options))
  return async () => (await answered)?.map(uri => fileURLToPath(uri))
}

function wishes({ mode, several, filters, buttonLabel, defaultPath }: FileDialogOptions) {
  const { folder, name } = startingPoint(defaultPath ?? "", homedir())
  return {
    handle_token: new Variant("s", "tessro"),
    accept_label: new Variant("s", buttonLabel),
    // Otherwise the desktop begins where the user was last, or with the recent files.
    ...((defaultPath || mode === "save") && {
      current_folder: new Variant("ay", Buffer.from(`${folder}\0`)),
    }),
    ...(mode !== "folders" && { filters: new Variant("a(sa(us))", filters.map(portalFilter)) }),
    ...(mode === "save"
      ? { current_name: new Variant("s", withExtension(name, filters[0]!.extensions)) }
      : { multiple: new Variant("b", several), directory: new Variant("b", mode === "folders") }),
  }
}

const portalFilter = ({ name, extensions }: FileFilter) => [
  name,
  extensions.map(extension => [0, extension === "*" ? "*" : `*.${anyCase(extension)}`]),
]

const anyCase = (text: string) =>
  text.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)
