import { expect, test } from "vitest"
import { setAt } from "./object-path.ts"

test("a key from outside never changes what all objects share", () => {
  setAt({ channels: {} }, "channels.__proto__.enabled", true)
  expect(Object.hasOwn(Object.prototype, "enabled")).toBe(false)
})
