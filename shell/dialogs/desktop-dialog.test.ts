import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { Message, type Variant as Value, Variant } from "@jellybrick/dbus-next"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { startPrivateBus } from "../desktop/testing/private-bus.ts"
import { dialog } from "./index.ts"

const desktop = await startPrivateBus()
const folder = mkdtempSync(join(tmpdir(), "desktop-dialog-"))
const at = (name: string) => join(folder, name)
afterAll(() => rmSync(folder, { recursive: true }))

type Options = Record<string, Value>
type Choose = (names: string[], filter?: string) => void
/** Plays the user, who sees the dialog's options and chooses names. */
let shown = (_options: Options, _choose: Choose) => {}

/** Plays the part of the desktop that shows file dialogs. */
beforeAll(async () => {
  if (!desktop) return
  vi.stubEnv("DISPLAY", ":0")
  desktop.addMethodHandler(message => {
    const answer = (signature: string, value: unknown) =>
      desktop.send(Message.newMethodReturn(message, signature, [value]))
    if (message.member === "Get") answer("v", new Variant("u", 3))
    if (!/^(Open|Save)File$/.test(message.member!)) return message.member === "Get"
    const options = message.body[2] as Options
    const caller = message.sender!.slice(1).replaceAll(".", "_")
    const request = `/org/freedesktop/portal/desktop/request/${caller}/${options.handle_token!.value}`
    answer("o", request)
    shown(options, (names, filter) => {
      const uris = names.map(name => pathToFileURL(at(name)).href)
      const results = {
        uris: new Variant("as", uris),
        ...(filter && { current_filter: new Variant("(sa(us))", [filter, []]) }),
      }
      const name = "org.freedesktop.portal.Request"
      const body = [uris.length ? 0 : 1, results]
      const signal = Message.newSignal(request, name, "Response", "ua{sv}", body)
      signal.destination = message.sender
      desktop.send(signal)
    })
    return true
  })
  await desktop.requestName("org.freedesktop.portal.Desktop", 0)
})

const filters = [
  { name: "Pictures", extensions: ["png", "jpg"] },
  { name: "All files", extensions: ["*"] },
]

test.skipIf(!desktop).each([
  ["chart", undefined, "chart.png"],
  ["chart", "All files", "chart"],
  ["Übersicht 100%.jpg", "Pictures", "Übersicht 100%.jpg"],
  // The dialog hasn't asked whether to replace "old.png".
  ["old", "Pictures", "old"],
])("a file saved as %s with the filter %s is named %s", async (typed, filter, saved) => {
  writeFileSync(at("old.png"), "")
  shown = (_options, choose) => choose([typed], filter)
  expect(await dialog.showSaveDialog({ filters })).toEqual({ canceled: false, filePath: at(saved) })
})

test.skipIf(!desktop)("opening a second dialog cancels the first one", async () => {
  const first = Promise.withResolvers<void>()
  shown = () => first.resolve()
  const lost = dialog.showOpenDialog({ properties: ["openFile"] })
  await first.promise
  shown = ({ directory }, choose) => choose(directory!.value ? ["old", "new"] : [])
  const response = await dialog.showOpenDialog({ properties: ["openDirectory", "multiSelections"] })
  expect(response).toEqual({ canceled: false, filePaths: [at("old"), at("new")] })
  expect(await lost).toEqual({ canceled: true, filePaths: [] })
})
