import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { isDisplayGone } from "./display.ts"

test("a display counts as gone once nothing listens on its socket", async () => {
  const folder = mkdtempSync(join(tmpdir(), "display-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const compositor = createServer().listen(join(folder, "wayland-0"))
  await once(compositor, "listening")
  const desktop = { WAYLAND_DISPLAY: "wayland-0", XDG_RUNTIME_DIR: folder }
  expect(await isDisplayGone(desktop)).toBe(false)
  compositor.close()
  expect(await isDisplayGone(desktop)).toBe(true)
  expect(await isDisplayGone({ ...desktop, DISPLAY: "elsewhere:10.0", WAYLAND_DISPLAY: "" })).toBe(false)
})
