import { expect, test } from "vitest"
import { longChat, sampleTimeline } from "./sample-chats.ts"

test("a long sample chat has about the requested number of items, many of them tool calls", () => {
  const { itemOrder, itemsById } = sampleTimeline(longChat("agent:main:long", 5000))
  expect(itemOrder.length).toBeGreaterThan(4000)
  expect(itemOrder.length).toBeLessThan(5200)
  expect(itemOrder.filter(id => itemsById.get(id)?.kind === "tool-call").length).toBeGreaterThan(1000)
})
