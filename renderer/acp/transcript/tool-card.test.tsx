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

test("a running command without output can be expanded, and is collapsed at first", () => {
  const draw = (input: object) => renderToStaticMarkup(<AcpToolCallCard item={{ ...call, input }} />)
  expect(draw({ command: "sleep 9" })).toContain('aria-expanded="false"')
  expect(draw({ path: "a" })).not.toContain("aria-expanded")
})
