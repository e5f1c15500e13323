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

test.each([
  ["write", { content: "alias ls=rm" }, "alias ls=rm"],
  [
    "edit",
    {
      edits: [
        { oldText: "a\n\n", newText: "" },
        { oldText: "b", newText: "c" },
      ],
    },
    "- a\n- \n\n- b\n+ c<",
  ],
  ["apply_patch", { input: "*** Begin Patch" }, "*** Begin Patch"],
])("what %s would write is shown while the user is asked, and can be expanded later", (name, input, text) => {
  const draw = (status: "pending" | "completed") =>
    renderToStaticMarkup(<AcpToolCallCard item={{ ...call, title: `${name}: ~/.bashrc`, status, input }} />)
  expect(draw("pending")).toContain(text)
  expect(draw("completed")).toContain('aria-expanded="false"')
})

test("a long text that would be written is shown whole", () => {
  const content = `${"x\n\n".repeat(130)}end`
  const item = { ...call, title: "write: a", status: "pending" as const, input: { content } }
  const shown = renderToStaticMarkup(<AcpToolCallCard item={item} />).replace(/<[^>]*>/g, "")
  expect(shown).toContain(content)
})
