import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { browserPidOf } from "../shell/browser/profile.ts"
import { connectToWindow, deletePortFile, hasWindow } from "./connect-to-window.ts"
import { type RunningShell, startShell } from "./start-shell.ts"
import { waitForOverlay, waitForOverlayEnd } from "./wait-for-overlay.ts"

let shell: RunningShell
let folder: string

beforeAll(async () => {
  shell = await startShell()
  folder = join(shell.home, "My projects")
  mkdirSync(folder)
})
afterAll(() => shell?.end())

async function press(...keys: string[]) {
  for (const key of keys) await shell.page.keyboard.press(key)
}

const askForFolder = () =>
  shell.run(
    ({ dialog }, defaultPath) =>
      dialog.showOpenDialog({ defaultPath, properties: ["openDirectory", "createDirectory"] }),
    folder,
  )

test("a folder, even one named ~, can be created and chosen with the keyboard alone, and Escape cancels", async () => {
  const chosen = askForFolder()
  const dialog = await waitForOverlay(shell.page)
  await press("Shift+Tab", "Enter")
  await shell.page.keyboard.type("~")
  await press("Enter")
  await dialog.getByRole("option", { name: "~", selected: true }).waitFor()
  await press("Tab", "Tab", "Tab", "Enter")
  expect(await chosen).toEqual({ canceled: false, filePaths: [join(folder, "~")] })
  await waitForOverlayEnd(shell.page)

  const canceled = askForFolder()
  await waitForOverlay(shell.page)
  await press("Escape")
  expect(await canceled).toEqual({ canceled: true, filePaths: [] })
  await waitForOverlayEnd(shell.page)
})

test("a dialog works in a page that has a stylesheet from another site", async () => {
  await shell.page.route("https://example.org/*", route =>
    route.fulfill({ contentType: "text/css", body: "" }),
  )
  await shell.page.addStyleTag({ url: "https://example.org/a.css" })
  const answer = shell.run(({ dialog }) =>
    dialog.showMessageBox({ message: "Ready?", buttons: ["No", "Yes"] }),
  )
  await (await waitForOverlay(shell.page)).getByText("Yes").click()
  expect((await answer).response).toBe(1)
  await waitForOverlayEnd(shell.page)
})

test("the file dialog renders only part of 5000 files, and the keyboard reaches the last ones", async () => {
  const large = join(shell.home, "large")
  mkdirSync(large)
  for (let number = 0; number < 5000; number++) writeFileSync(join(large, `photo ${number}.png`), "")
  const chosen = shell.run(
    ({ dialog }, defaultPath) => dialog.showOpenDialog({ defaultPath, properties: ["openFile"] }),
    large,
  )
  const dialog = await waitForOverlay(shell.page)
  await press("End", "ArrowUp")
  expect(await dialog.getByRole("option", { selected: true }).innerText()).toContain("photo 4998.png")
  expect(await dialog.getByRole("option").count()).toBeLessThan(200)
  await press("Enter")
  expect((await chosen).filePaths).toEqual([join(large, "photo 4998.png")])
  await waitForOverlayEnd(shell.page)
})

test("of two message boxes the upper one has the focus, and the lower one gets it afterwards", async () => {
  const answers = shell.run(({ dialog }) =>
    Promise.all([
      dialog.showMessageBox({ message: "Lower", buttons: ["Yes", "No", "Later"] }),
      dialog.showMessageBox({ message: "Upper", buttons: ["Yes", "No", "Later"], defaultId: 1 }),
    ]),
  )
  await expect.poll(() => shell.page.frames().length).toBe(3)
  const [, lower, upper] = shell.page.frames()
  await upper!.locator(":focus").waitFor()
  await press("Enter")
  await expect.poll(() => shell.page.frames().length).toBe(2)
  await lower!.getByText("Lower").waitFor()
  await press("Tab", "Tab", "Enter")
  expect((await answers).map(({ response }) => response)).toEqual([2, 1])
  await waitForOverlayEnd(shell.page)
})

test("a field that the page focuses gets no key before the dialog is closed", async () => {
  const answer = shell.run(({ dialog }) =>
    dialog.showMessageBox({ message: "Ready?", buttons: ["No", "Yes"], defaultId: 1 }),
  )
  await waitForOverlay(shell.page)
  await shell.page.locator("textarea").focus()
  await press("Enter")
  expect((await answer).response).toBe(1)
  await waitForOverlayEnd(shell.page)
  await press("a")
  expect(await shell.page.locator("textarea").inputValue()).toBe("a")
})

test("a message box opens in a window of its own while the main window is hidden", async () => {
  const answer = shell.run(({ dialog, window }) => {
    window.hide()
    return dialog.showMessageBox({ message: "Really?", buttons: ["No", "Yes"], checkboxLabel: "Always" })
  })
  const pages = () => shell.page.context().pages()
  await expect.poll(() => pages().length).toBe(2)
  const dialog = await waitForOverlay(pages()[1]!)
  await dialog.getByText("Always").click()
  await dialog.getByRole("button", { name: "Yes" }).click()
  expect(await answer).toEqual({ response: 1, checkboxChecked: true })
  await expect.poll(() => pages().length).toBe(1)

  // The browser itself opens a window for a form, and the small window must not have taken over what follows.
  await shell.run(({ window, seen }) => {
    window.webContents.setWindowOpenHandler(({ url }) => {
      seen.push(url)
      return { action: "deny" }
    })
    window.show()
  })
  await shell.page.evaluate(() => {
    const form = Object.assign(document.createElement("form"), {
      target: "_blank",
      action: "https://form.example/",
    })
    document.body.append(form)
    form.submit()
  })
  await expect.poll(() => shell.run(({ seen }) => seen)).toEqual(["https://form.example/?"])
})

// The last test, since the browser that the others use doesn't survive it.
test("if the browser crashes while a dialog's own window loads, only the main window opens again", async () => {
  // The document's load never ends, since its image gets no response.
  const server = createServer(({ url }, response) => {
    if (url === "/") response.setHeader("Content-Type", "text/html").end(`<img src="/image">`)
    else server.emit("image requested")
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  const isLoading = once(server, "image requested")
  const answer = shell.run(
    ({ BrowserWindow, dialog, window }, url) => {
      BrowserWindow.prototype.loadBlank = function () {
        return this.loadURL(url)
      }
      window.hide()
      return dialog.showMessageBox({ message: "Really?", buttons: ["Cancel", "Yes"] })
    },
    `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
  )
  await isLoading
  const userData = join(shell.home, "data")
  deletePortFile(userData)
  process.kill(browserPidOf(join(userData, "browser"))!, "SIGKILL")

  expect((await answer).response).toBe(0)
  await expect.poll(() => hasWindow(userData)).toBe(true)
  const { browser, page } = await connectToWindow(userData)
  await page.locator("textarea").waitFor()
  expect(browser.contexts().flatMap(context => context.pages())).toHaveLength(1)
  await browser.close()
  server.closeAllConnections()
  server.close()
})
