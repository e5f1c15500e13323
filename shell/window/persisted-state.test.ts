import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { setUserDataFolder } from "../app/folders.ts"
import { readPersistedState, updatePersistedState } from "./persisted-state.ts"

test("the window's state is stored without the browser's profile", () => {
  setUserDataFolder(mkdtempSync(join(tmpdir(), "data-")))
  updatePersistedState({ zoomLevel: 2 })
  updatePersistedState({ background: "rgb(1,2,3)" })
  expect(readPersistedState()).toEqual({ background: "rgb(1,2,3)", zoomLevel: 2, proxy: { mode: "direct" } })
})
