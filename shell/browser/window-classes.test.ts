import { createHash } from "node:crypto"
import { expect, test } from "vitest"
import manifest from "../window/browser-extension/manifest.json" with { type: "json" }
import { windowClasses } from "./window-classes.ts"

test("the later window class contains the id that the browser gives the shell's extension", () => {
  const hash = createHash("sha256").update(Buffer.from(manifest.key, "base64")).digest("hex")
  const id = hash.slice(0, 32).replace(/./g, digit => "abcdefghijklmnop"[Number.parseInt(digit, 16)]!)
  expect(windowClasses({ WAYLAND_DISPLAY: "wayland-0" })[1]).toBe(`chrome-${id}-Default`)
})
