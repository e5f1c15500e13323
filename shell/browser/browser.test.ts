import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { Browser } from "./browser.ts"
import { findBrowser } from "./find-browser.ts"
import { browserFlags, windowFlags } from "./flags.ts"

test("a window that opens long after the browser's start still uses the browser's first page", async () => {
  const profile = mkdtempSync(join(tmpdir(), "browser-"))
  const options = { profile, isRoot: process.getuid?.() === 0, headless: true, switches: new Map() }
  const browser = new Browser(
    {
      program: findBrowser()!,
      profile,
      browserFlags: startPage => browserFlags({ ...options, startPage }),
      windowFlags: startPage => windowFlags({ ...options, startPage }),
      headless: true,
      env: process.env,
    },
    "",
  )
  onTestFinished(() => browser.close())
  const connection = await browser.connection
  const pages = async () =>
    (await connection.send("Target.getTargets")).targetInfos.filter(({ type }) => type === "page")
  await expect.poll(pages).toHaveLength(1)
  const [first] = await pages()
  expect(await browser.openPage()).toMatchObject({ targetId: first!.targetId })
})
