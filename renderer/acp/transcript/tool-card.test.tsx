import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { AcpToolCallCard } from "./tool-card.tsx"

const call = {
  kind: "tool-call",
  id: "tool:t",
  toolCallId: "t",
  title: "exec: sleep 9",
  status: "running",
  outputParts: [],
  locations: [],
  historical: false,
} as const

test("a command that prints nothing can be opened to read all of it, and doesn't open by itself", () => {
  const draw = (input: object) => renderToStaticMarkup(<AcpToolCallCard item={{ ...call, input }} />)
  expect(draw({ command: "sleep 9" })).toContain('aria-expanded="false"')
  expect(draw({ path: "a" })).not.toContain("aria-expanded")
})
