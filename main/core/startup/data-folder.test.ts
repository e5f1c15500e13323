import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { app, dialog } from "../../../shell/fake-shell.ts"
import { checkDataFolder } from "./data-folder.ts"

afterEach(() => {
  process.exitCode = undefined
})

test("a data folder that can't be created ends the start with a message that names it", async () => {
  const inTheWay = join(mkdtempSync(join(tmpdir(), "data-")), "file")
  app.setPath("userData", join(inTheWay, "tessro"))
  expect(await checkDataFolder()).toBe(true)

  writeFileSync(`${inTheWay}2`, "")
  app.setPath("userData", join(`${inTheWay}2`, "tessro"))
  vi.spyOn(console, "error").mockReturnValue()
  const message = vi.spyOn(dialog, "showMessageBox")
  const quit = vi.spyOn(app, "quit")
  expect(await checkDataFolder()).toBe(false)
  expect(message.mock.calls[0]![0].message).toContain(join(`${inTheWay}2`, "tessro"))
  expect(quit).toHaveBeenCalledOnce()
  expect(process.exitCode).toBe(1)
})
