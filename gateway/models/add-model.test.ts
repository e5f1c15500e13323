import { expect, test } from "vitest"
import { linesForOllama } from "./add-model.ts"

test.each([
  [undefined],
  [{ gateway: { auth: {} } }],
  [{ gateway: {}, agents: { defaults: { maxConcurrent: 4 }, list: [{ id: "main" }] } }],
  [{ agents: { defaults: {} }, models: { providers: { acme: { baseUrl: "http://acme" } } } }],
])("the lines fit into %j and take nothing out", settings => {
  const before = settings && JSON.stringify(settings, null, 2)
  const after = linesForOllama(before).reduce(
    (text, { after, lines }) => (after ? text.replace(after, `${after}\n${lines}`) : lines),
    before ?? "",
  )
  expect(JSON.parse(after)).toMatchObject(settings ?? {})
  expect(JSON.parse(after)).toMatchObject({
    models: { providers: { ollama: { api: "ollama" } } },
    agents: { defaults: { model: "ollama/qwen3" } },
  })
  expect(after.match(/"agents"/g)).toHaveLength(1)
})
